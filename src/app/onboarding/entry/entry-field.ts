import {
  afterNextRender,
  booleanAttribute,
  Component,
  effect,
  type ElementRef,
  input,
  model,
  signal,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';

/** What keeps a form from going on: at the field that it is about, or for the form as a whole. */
export interface Problem {
  text: string;
  field?: string;
}

/** A labelled field of the pages before sign-in, made so that password managers know it. */
@Component({
  selector: 'app-entry-field',
  imports: [Icon, TranslocoPipe],
  template: `
    <label [for]="name()">{{ label() }}</label>
    <span class="input">
      <input
        #field
        [id]="name()"
        [name]="name()"
        [type]="type() === 'password' && isShown() ? 'text' : type()"
        [autocomplete]="autocomplete()"
        [attr.autocapitalize]="type() === 'text' ? 'words' : 'none'"
        [spellcheck]="false"
        maxlength="250"
        [readOnly]="fixed()"
        [attr.aria-invalid]="isRefused() || null"
        [attr.aria-describedby]="isRefused() ? name() + '-problem' : null"
        [value]="value()"
        (input)="change(field.value)"
      />
      @if (type() === 'password') {
        <button
          type="button"
          [attr.aria-label]="(isShown() ? 'HIDE_PASSWORD' : 'SHOW_PASSWORD') | transloco"
          (click)="isShown.set(!isShown())"
        >
          <app-icon [name]="isShown() ? 'visibility_off' : 'visibility'" />
        </button>
      }
    </span>
    @if (isRefused()) {
      <p class="problem" role="alert" [id]="name() + '-problem'">{{ problem()!.text }}</p>
    }
  `,
  styleUrl: './entry-field.css',
})
export class EntryField {
  readonly name = input.required<string>();
  readonly label = input.required<string>();
  readonly type = input<'text' | 'email' | 'password'>('text');
  readonly autocomplete = input('off');
  /** Typing starts here. */
  readonly first = input(false, { transform: booleanAttribute });
  /** Shown, for people and password managers, but not to be changed. */
  readonly fixed = input(false, { transform: booleanAttribute });
  readonly value = model('');
  readonly problem = model<Problem | null>(null);

  protected readonly isShown = signal(false);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

  constructor() {
    afterNextRender(() => this.first() && this.focus());
    effect(() => this.isRefused() && this.focus());
  }

  protected isRefused(): boolean {
    return this.problem()?.field === this.name();
  }

  protected change(text: string): void {
    this.value.set(text);
    if (this.isRefused()) this.problem.set(null);
  }

  focus(): void {
    this.field().nativeElement.focus();
  }
}
