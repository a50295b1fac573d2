import { Component, DestroyRef, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { doubleClick, pause } from '../pressed-keys.ts';
import { DialogFrame } from './dialog-frame.ts';
import { PressedBy } from './pressed-by.ts';

/** A paragraph, a list, or a paragraph that stands out. */
export type MessagePart = string | { list: readonly string[] } | { strong: string } | { mail: string };

export interface MessageButton<Result> {
  text: string;
  result: Result;
  /** The one that Enter presses; it is red when it destroys something. */
  main?: boolean | 'danger';
}

export interface Message<Result> {
  title: string;
  body: readonly MessagePart[];
  buttons: readonly MessageButton<Result>[];
}

/** Every question and message that waits for an answer. What it says is text, never markup. */
@Component({
  selector: 'app-message-dialog',
  imports: [DialogFrame, PressedBy],
  host: { '(mousedown)': 'isSeen.set(true)', '(document:keydown)': 'read()' },
  template: `
    <app-dialog isQuestion [heading]="message.title">
      @for (part of message.body; track $index) {
        @if (isText(part)) {
          <p>{{ part }}</p>
        } @else if ('list' in part) {
          <ul>
            @for (line of part.list; track $index) {
              <li>{{ line }}</li>
            }
          </ul>
        } @else if ('strong' in part) {
          <p>
            <strong>{{ part.strong }}</strong>
          </p>
        } @else {
          <p>
            <a [href]="'mailto:' + part.mail">{{ part.mail }}</a>
          </p>
        }
      }
      <ng-container foot>
        @for (button of message.buttons; track button.text) {
          <button
            type="button"
            class="btn"
            [class.main]="button.main === true"
            [class.danger]="button.main === 'danger'"
            [pressedBy]="mayAgree(button) ? ['Enter'] : []"
            (keydown)="ignoreSecond(button, $event)"
            (click)="dialog.close(button.result)"
          >
            {{ button.text }}
            @if (button.main) {
              <kbd class="enter">Enter</kbd>
            }
          </button>
        }
      </ng-container>
    </app-dialog>
  `,
  styles: `
    p,
    ul {
      margin: 0 0 var(--s2);
      overflow-wrap: anywhere;
      white-space: pre-line;
    }
    ul {
      padding-left: 20px;
    }
    strong {
      font-weight: 600;
    }
  `,
})
export class MessageDialog<Result> {
  protected readonly message = inject<Message<Result>>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, Result>>(MatDialogRef);
  /** Whoever is in the middle of a word when it comes has not; a click in it has. */
  protected readonly isSeen = signal(false);
  /** Nor has whoever types on; after a pause Enter agrees to what destroys nothing. */
  protected readonly isRead = signal(false);
  private reading: ReturnType<typeof setTimeout> | undefined;
  /** When it came, or was answered in vain. */
  private pressedAt = performance.now();

  constructor() {
    this.read();
    inject(DestroyRef).onDestroy(() => clearTimeout(this.reading));
  }

  protected mayAgree = ({ main }: MessageButton<Result>): boolean =>
    !!main && (this.isSeen() || (this.isRead() && main !== 'danger'));

  protected read(): void {
    this.isRead.set(false);
    clearTimeout(this.reading);
    this.reading = setTimeout(() => this.isRead.set(true), pause);
  }

  /** The key that asked for it, pressed twice, does not agree to what cannot be undone. */
  protected ignoreSecond({ main }: MessageButton<Result>, event: KeyboardEvent): void {
    if (main !== 'danger' || !['Enter', ' '].includes(event.key)) return;
    if (event.timeStamp - this.pressedAt < doubleClick) event.preventDefault();
    this.pressedAt = event.timeStamp;
  }

  protected readonly isText = (part: MessagePart): part is string => typeof part === 'string';
}
