import { inject, Injectable, signal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { status } from '../../../../protocol/wire.ts';

const titles = {
  success: { title: 'Success', titleKey: 'SUCCESS' },
  error: { title: 'Failure', titleKey: 'FAILURE' },
  info: { title: 'Info', titleKey: 'INFO' },
  warning: { title: 'Warning', titleKey: 'WARNING' },
};

/** What was done, and what was not: whoever has gone on since does not want to hear it again. */
const isNews = ({ kind }: Toast): boolean => kind === 'success' || kind === 'info';

const success: readonly unknown[] = [status.done, status.doneKnown, status.doneVerified];

/** Its words are those of the language that is shown by now. */
export interface Toast {
  kind: keyof typeof titles | 'busy';
  readonly title: string;
  readonly message: string;
  /** It has no end of its own: whoever shows it takes it away. */
  readonly stays?: boolean;
  /** Where something can be done about it. */
  ways: readonly { readonly title: string; address: string; state?: object }[];
}

/** Leads to something that has a name, or under the key of a text. */
export type Way = { address: string; state?: object } & ({ title: string } | { titleKey: string });

/** Short messages at the top of the window. With `translate` the message is the key of a text. */
@Injectable({ providedIn: 'root' })
export class Notices {
  readonly toasts = signal<readonly Toast[]>([]);
  private readonly texts = inject(TranslocoService);
  private readonly remarks = new WeakSet<Toast>();

  success = (message: string, translate = false, of?: object) => this.show('success', message, translate, of);
  error = (message: string, translate = false, of?: object, way?: Way) =>
    this.show('error', message, translate, of, way && [way]);
  info = (message: string, translate = false, of?: object, ways?: readonly Way[]) =>
    this.show('info', message, translate, of, ways);
  warn = (message: string, translate = false, of?: object, ways?: readonly Way[]) =>
    this.show('warning', message, translate, of, ways);

  /** A message about what is being written, which is over with it. */
  remark(key: string, of: object, kind: 'warning' | 'error' = 'warning'): void {
    this.show(kind, key, true, of);
    this.remarks.add(this.toasts().at(-1)!);
  }

  /** What is wrong in a field, for as long as it is. */
  problem(key: string, of: object): Toast {
    this.show('error', key, true, of, [], true);
    return this.toasts().at(-1)!;
  }

  /** What was remarked on has been mended. */
  endRemarks = (): void => this.toasts.update((toasts) => toasts.filter((toast) => !this.remarks.has(toast)));

  /** Another screen: remarks were about the one before, and who stands where a message leads needs it no more. */
  arrive(address: string): void {
    const isOver = (toast: Toast) =>
      this.remarks.has(toast) || (toast.ways.length > 0 && toast.ways.every((way) => way.address === address));
    this.toasts.update((toasts) => toasts.filter((toast) => !isOver(toast)));
  }

  /** Tells how a request ended, and what was done; answers whether it was. */
  outcome(
    reply: { status?: number; message?: string; refusal?: string; of?: object },
    done?: { key: string; of?: object },
  ): boolean {
    const isDone = success.includes(reply.status);
    if (isDone) this.success(done?.key ?? 'SUCCESS', true, done?.of);
    else if (reply.message) this.error(reply.message);
    else this.error(reply.refusal ?? 'SOMETHING_WENT_WRONG', true, reply.of);
    return isDone;
  }

  /** Tells what is being done for as long as it takes; people go on working meanwhile. */
  during<Result>(message: string, work: Promise<Result>): Promise<Result> {
    const toast = this.toast(
      'busy',
      () => '',
      () => this.texts.translate(message),
      [],
      true,
    );
    this.toasts.update((toasts) => [...toasts, toast]);
    return work.finally(() => this.close(toast));
  }

  /** Somebody does something else, which may be refused: what was done before would stand beside that. */
  endNews = (): void => this.toasts.update((toasts) => toasts.filter((toast) => !isNews(toast)));

  /** Answers how each try to save begins: what is wrong is told anew. */
  triesFromNow(): () => void {
    let takeBack = this.errorsFromNow();
    return () => {
      takeBack();
      this.endNews();
      takeBack = this.errorsFromNow();
    };
  }

  /** Answers how to take back the errors that come from now on. */
  errorsFromNow(): () => void {
    const before = this.toasts();
    const isOver = (toast: Toast) => toast.kind === 'error' || this.remarks.has(toast);
    return () => this.toasts.update((toasts) => toasts.filter((toast) => !isOver(toast) || before.includes(toast)));
  }

  close(toast: Toast): void {
    this.toasts.update((toasts) => toasts.filter((other) => other !== toast));
  }

  private show(
    kind: keyof typeof titles,
    text: string,
    translate: boolean,
    of?: object,
    ways: readonly Way[] = [],
    stays = false,
  ): void {
    const { texts } = this;
    const toast = this.toast(
      kind,
      () => (translate ? texts.translate(titles[kind].titleKey) : titles[kind].title),
      () => (translate ? texts.translate(text, of) : text),
      ways,
      stays,
    );
    // Whoever presses a button again sees one message, not a pile of them; and only what was done last is news.
    const isOld = (other: Toast) =>
      isNews(other) ? isNews(toast) : other.kind === kind && other.message === toast.message;
    // What a save has to say beside its success would else come up when people are somewhere else.
    const isFirst = (other: Toast) => kind === 'success' && other.kind === 'warning';
    this.toasts.update((toasts) => {
      const others = toasts.filter((other) => !isOld(other));
      return [...others.filter((other) => !isFirst(other)), toast, ...others.filter(isFirst)];
    });
  }

  private toast(
    kind: Toast['kind'],
    title: () => string,
    message: () => string,
    ways: readonly Way[],
    stays: boolean,
  ): Toast {
    const titleOf = (way: Way): string => ('title' in way ? way.title : this.texts.translate(way.titleKey));
    return {
      kind,
      stays,
      get title() {
        return title();
      },
      get message() {
        return message();
      },
      ways: ways.map((way) => ({
        address: way.address,
        state: way.state,
        get title() {
          return titleOf(way);
        },
      })),
    };
  }
}
