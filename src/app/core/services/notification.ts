import { inject, Injectable, signal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';

const titles = {
  success: { title: 'Success', titleKey: 'SUCCESS' },
  error: { title: 'Failure', titleKey: 'FAILURE' },
  info: { title: 'Info', titleKey: 'INFO' },
  warning: { title: 'Warning', titleKey: 'WARNING' },
};

export interface Toast {
  kind: keyof typeof titles | 'busy';
  title: string;
  message: string;
}

/** Short messages at the top of the window. With `translate` the message is the key of a text. */
@Injectable({ providedIn: 'root' })
export class NotificationService {
  readonly toasts = signal<readonly Toast[]>([]);
  private readonly texts = inject(TranslocoService);

  success = (message: string, translate = false, of?: object) => this.show('success', message, translate, of);
  error = (message: string, translate = false, of?: object) => this.show('error', message, translate, of);
  info = (message: string, translate = false) => this.show('info', message, translate);
  warn = (message: string, translate = false, of?: object) => this.show('warning', message, translate, of);

  /** Tells what is being done for as long as it takes; people go on working meanwhile. */
  during<Result>(message: string, work: Promise<Result>): Promise<Result> {
    const toast: Toast = { kind: 'busy', title: '', message: this.texts.translate(message) };
    this.toasts.update((toasts) => [...toasts, toast]);
    return work.finally(() => this.close(toast));
  }

  close(toast: Toast): void {
    this.toasts.update((toasts) => toasts.filter((other) => other !== toast));
  }

  private show(kind: keyof typeof titles, text: string, translate: boolean, of?: object): void {
    const message = translate ? this.texts.translate(text, of) : text;
    const title = translate ? this.texts.translate(titles[kind].titleKey) : titles[kind].title;
    // Whoever presses a button again sees one message, not a pile of them; and only what was done last is news.
    const isOld = (toast: Toast) => toast.kind === kind && (kind === 'success' || toast.message === message);
    const others = this.toasts().filter((toast) => !isOld(toast));
    this.toasts.set([...others, { kind, title, message }]);
  }
}
