import { Component, effect, type ElementRef, input, model, output, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';

/** What a record is called, why it cannot be called so, and the way back to a deleted one that has the name. */
@Component({
  selector: 'app-name-field',
  imports: [Icon, LoadingBtn, TranslocoPipe],
  template: `
    <label class="field">
      <span>{{ label() }}</span>
      <input
        #name
        class="input"
        maxlength="250"
        autocomplete="off"
        required
        [attr.aria-invalid]="!!problem() || null"
        [attr.aria-describedby]="problem() ? 'name-problem' : null"
        [value]="value()"
        (input)="value.set(name.value)"
      />
    </label>
    @if (problem()) {
      <p class="error" role="alert" id="name-problem">{{ problem() }}</p>
    }
    @if (deleted(); as name) {
      <button type="button" class="btn" [loadingBtn]="isSaving()" (click)="bringBack.emit()">
        <app-icon name="restart_alt" /> {{ 'BRING_BACK' | transloco: { name } }}
      </button>
    } @else if (canJoin()) {
      <button type="button" class="btn" (click)="join.emit()">
        <app-icon name="link" /> {{ 'MAKE_THEM_ONE' | transloco }}
      </button>
    }
  `,
  styles: `
    :host {
      display: block;
    }
    .error {
      margin: var(--s1) 0 0;
      font-size: var(--text-s);
    }
    .btn {
      margin-top: var(--s2);
    }
  `,
})
export class NameField {
  readonly label = input.required<string>();
  readonly value = model('');
  readonly problem = input<string | null>(null);
  /** The name of the deleted one. */
  readonly deleted = input<string>();
  /** Whether the one that has the name can take this one in. */
  readonly canJoin = input(false);
  readonly isSaving = input(false);
  readonly bringBack = output<void>();
  readonly join = output<void>();
  private readonly name = viewChild.required<ElementRef<HTMLInputElement>>('name');

  constructor() {
    effect(() => this.problem() && this.focus());
  }

  /** Whoever is led here replaces the name by typing, as where Tab leads; who is here goes on. */
  focus(): void {
    const field = this.name().nativeElement;
    if (document.activeElement !== field) field.select();
    field.focus();
  }
}
