import { booleanAttribute, Component, inject, input, signal } from '@angular/core';
import { MatDialogRef, MatDialogTitle } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { IconButton } from './icon-button.ts';

/**
 * The parts of every dialog and drawer: a title with a way out, a body that scrolls, and the buttons, marked
 * `foot`; what is done with the record that is shown stands beside its title, marked `head`. Inside a `<form>` Enter presses its submit button.
 */
@Component({
  selector: 'app-dialog',
  imports: [IconButton, MatDialogTitle, TranslocoPipe],
  template: `
    <header>
      <h2 mat-dialog-title>{{ heading() }}</h2>
      <ng-content select="[head]" />
      <button
        icon="close"
        [attr.tabindex]="isQuestion() ? -1 : null"
        [label]="'CLOSE' | transloco"
        (click)="dialog.close()"
      ></button>
    </header>
    <div #body class="body" [style.--room.px]="room()" (input)="keepRoom($event, body)"><ng-content /></div>
    <footer><ng-content select="[foot]" /></footer>
  `,
  styleUrl: './dialog-frame.css',
})
export class DialogFrame {
  readonly heading = input.required<string>();
  /** Tab leads to its answers at once: the cross is for the mouse. */
  readonly isQuestion = input(false, { transform: booleanAttribute });
  protected readonly dialog = inject(MatDialogRef);
  protected readonly room = signal(0);

  /**
   * Messages, and rows that are found, come and go with what is typed: the buttons stay under the mouse, also while rows
   * are ticked. Any other choice may ask for less.
   */
  protected keepRoom(event: Event, body: HTMLElement): void {
    const isChoice = !(event instanceof InputEvent) && !(event.target as Element).closest('table');
    this.room.set(isChoice ? 0 : body.offsetHeight);
  }
}
