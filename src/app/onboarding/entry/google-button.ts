import { Component, DestroyRef, inject, input, output, signal } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { DesktopBridgeService } from '../../core/services/desktop-bridge.ts';
import { Installation } from '../../core/services/installation.ts';

/** The shell keeps sign-ins and sign-ups apart; both end with one of three messages. */
const channels = {
  login: {
    start: 'attempt-google-authentication',
    result: 'google-sign-in-callback',
    failure: 'google-sign-in-failure',
    end: 'google-sign-in-close-loader',
  },
  register: {
    start: 'attempt-google-authentication-for-register',
    result: 'google-sign-in-callback-register',
    failure: 'attempt-google-authentication-for-register',
    end: 'google-sign-in-close-loader-register',
  },
} as const;

/** Signs in with Google in the system's browser, where people are signed in already. */
@Component({
  selector: 'app-google-button',
  imports: [LoadingBtn, TranslocoPipe],
  host: { '(window:online)': 'isOnline.set(true)', '(window:offline)': 'isOnline.set(false)' },
  template: `
    @if (address && isOnline()) {
      <div class="or">{{ 'OR' | transloco }}</div>
      <button type="button" class="btn" [loadingBtn]="isWaiting()" (click)="start()">{{ text() }}</button>
      @if (isWaiting()) {
        <p class="note">
          <span role="status">{{ 'GOOGLE_WAITING' | transloco }}</span>
          <button type="button" class="link" (click)="stop()">{{ 'CANCEL' | transloco }}</button>
        </p>
      }
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    .btn {
      width: 100%;
    }
    .or {
      display: flex;
      align-items: center;
      gap: var(--s3);
      color: var(--ink-faint);
      font-size: var(--text-s);
    }
    .or::before,
    .or::after {
      content: '';
      flex: 1;
      border-top: 1px solid var(--line-strong);
    }
    .note {
      text-align: center;
    }
  `,
})
export class GoogleButton {
  readonly text = input.required<string>();
  readonly purpose = input<keyof typeof channels>('login');
  /** Whether the form has what the sign-in needs; asked before the browser opens. */
  readonly isReady = input<() => boolean>(() => true);
  /** The identity token, or nothing when the sign-in came to nothing. */
  readonly answer = output<string | undefined>();

  private readonly bridge = inject(DesktopBridgeService);
  /** Empty when this installation does not offer it. */
  protected readonly address = inject(Installation).settings.googleOauthUrl;
  protected readonly isOnline = signal(navigator.onLine);
  protected readonly isWaiting = signal(false);
  private stopListening: (() => void)[] = [];

  constructor() {
    inject(DestroyRef).onDestroy(() => this.stop());
  }

  protected async start(): Promise<void> {
    if (!this.isReady()()) return;
    const { start, result, failure, end } = channels[this.purpose()];
    this.stopListening = [
      this.bridge.onShellMessage(result, ({ id_token }) => this.finish(id_token)),
      this.bridge.onShellMessage(failure, () => this.finish(undefined)),
      this.bridge.onShellMessage(end, (isOver) => isOver && this.stop()),
    ];
    this.isWaiting.set(true);
    await this.bridge.sendMessage(start, this.address).catch(() => this.finish(undefined));
  }

  private finish(token: string | undefined): void {
    if (!this.isWaiting()) return;
    this.stop();
    this.answer.emit(token);
  }

  protected stop(): void {
    for (const stop of this.stopListening) stop();
    this.isWaiting.set(false);
  }
}
