import {
  afterNextRender,
  booleanAttribute,
  Component,
  computed,
  effect,
  type ElementRef,
  input,
  model,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { isLetter } from '../../core/pressed-keys.ts';

/** What keeps a form from going on: at the field that it is about, or for the form as a whole. */
export interface Problem {
  text: string;
  field?: string;
}

/** How password managers know a field, and what it is called where it is the only one of its type. */
const types = {
  text: { autocomplete: 'off', labelKey: '' },
  email: { autocomplete: 'username', labelKey: 'EMAIL' },
  password: { autocomplete: 'current-password', labelKey: 'PASSWORD' },
};

let fields = 0;

/** A labelled field of the pages before sign-in. Enter sends the form, also from the eye that shows a password. */
@Component({
  selector: 'app-entry-field',
  imports: [Icon, TranslocoPipe],
  template: `
    <label [for]="place">{{ label() || (types[type()].labelKey | transloco) }}</label>
    <span class="input">
      <input
        #field
        [id]="place"
        [name]="id()"
        [type]="type() === 'password' && isShown() ? 'text' : type()"
        [autocomplete]="autocomplete() || types[type()].autocomplete"
        [attr.autocapitalize]="type() === 'text' ? 'words' : 'none'"
        [spellcheck]="false"
        maxlength="250"
        [attr.aria-invalid]="isRefused() || null"
        [attr.aria-describedby]="isRefused() ? place + '-problem' : null"
        [value]="value()"
        (input)="change(field.value)"
      />
      @if (type() === 'password') {
        <button
          type="button"
          role="checkbox"
          [attr.aria-checked]="isShown()"
          [attr.aria-label]="'SHOW_PASSWORD' | transloco"
          (click)="isShown.set(!isShown())"
          (keydown.enter)="$event.preventDefault(); field.form?.requestSubmit()"
          (keydown)="typeOn($event)"
        >
          <app-icon [name]="isShown() ? 'visibility_off' : 'visibility'" />
        </button>
      }
    </span>
    @if (isRefused()) {
      <p class="problem" role="alert" [id]="place + '-problem'">{{ problem()!.text }}</p>
    }
  `,
  styleUrl: './entry-field.css',
})
export class EntryField {
  readonly type = input<keyof typeof types>('text');
  readonly name = input('');
  readonly label = input('');
  readonly autocomplete = input('');
  /** Typing starts here. */
  readonly first = input(false, { transform: booleanAttribute });
  readonly isShown = model(false);
  readonly value = model('');
  readonly problem = model<Problem | null>(null);

  protected readonly types = types;
  protected readonly id = computed(() => this.name() || this.type());
  /** A dialog over the page may ask for a password, too. */
  protected readonly place = `entry-${++fields}`;
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

  constructor() {
    afterNextRender(() => this.first() && this.begin());
    effect(() => this.isRefused() && this.focus());
  }

  protected isRefused(): boolean {
    return this.problem()?.field === this.id();
  }

  protected change(text: string): void {
    this.value.set(text);
    if (this.isRefused()) this.problem.set(null);
  }

  /** Whoever leaves a password with one Tab stands at the eye; what is typed there is for the field behind it. */
  protected typeOn(event: KeyboardEvent): void {
    if (!isLetter(event)) return;
    const input = this.field().nativeElement;
    const inputs = [...(input.form?.querySelectorAll('input') ?? [])];
    inputs[inputs.indexOf(input) + 1]?.focus();
  }

  /** What is known already is replaced by what is typed. */
  private begin(): void {
    this.focus();
    this.field().nativeElement.select();
  }

  focus(): void {
    this.field().nativeElement.focus();
  }
}
