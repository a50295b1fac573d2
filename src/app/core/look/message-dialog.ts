import { Component, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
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
            [attr.data-first]="button === first || null"
            [pressedBy]="button === first ? ['Enter'] : []"
            (click)="dialog.close(button.result)"
          >
            {{ button.text }}
            @if (button === first && button.main) {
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
  /** Has the focus at first. A question before something is deleted or discarded starts on the button that keeps it. */
  protected readonly first = this.message.buttons.some(({ main }) => main === 'danger')
    ? this.message.buttons.find(({ main }) => !main)
    : this.message.buttons.find(({ main }) => main);
  protected readonly isText = (part: MessagePart): part is string => typeof part === 'string';
}
