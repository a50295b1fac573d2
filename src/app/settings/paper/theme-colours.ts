import { Component, computed, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import {
  decimalHexTwosComplement,
  getInvoiceThemeColors,
  hexToDecimal,
} from '../../../../books/core/settings/theme-colours.ts';
import { Draft } from '../frame/draft.ts';

const grey = hexToDecimal('#808080');

/** In colour, and in which, or in black and white. */
@Component({
  selector: 'app-theme-colours',
  imports: [TranslocoPipe],
  template: `
    <div class="pick">
      <button type="button" class="btn" [attr.aria-pressed]="isColoured()" (click)="colour()">
        {{ 'COLORED' | transloco }}
      </button>
      <button type="button" class="btn" [attr.aria-pressed]="!isColoured()" (click)="takeColourAway()">
        {{ 'BLACK_WHITE' | transloco }}
      </button>
    </div>
    @if (isColoured()) {
      <div class="dots">
        @for (code of colours; track code) {
          <button
            type="button"
            [style.--dot]="code"
            [attr.aria-label]="'COLOUR_NUMBERED' | transloco: { number: $index + 1 }"
            [attr.aria-pressed]="code === now()"
            (click)="change(code, true)"
          ></button>
        }
      </div>
      @if (own(); as code) {
        <label class="dots own">
          <button
            type="button"
            [style.--dot]="code"
            [attr.aria-pressed]="code === now()"
            (click)="change(code, true)"
          ></button>
          <span class="soft">{{ 'COLOUR_IN_USE' | transloco }}</span>
        </label>
      }
    }
  `,
  styles: `
    .pick {
      display: flex;
    }
    .pick > .btn {
      flex: 1;
      border-radius: var(--round) 0 0 var(--round);
    }
    .pick > .btn + .btn {
      margin-left: -1px;
      border-radius: 0 var(--round) var(--round) 0;
    }
    .pick > [aria-pressed='true'] {
      position: relative;
    }
    .dots {
      display: grid;
      grid-template-columns: repeat(10, 24px);
      justify-content: space-between;
      gap: var(--s2) 0;
      margin-top: var(--s3);
    }
    .own {
      grid-template-columns: 24px 1fr;
      gap: var(--s2);
      align-items: center;
    }
    .dots > button {
      height: 24px;
      padding: 0;
      border: 0;
      border-radius: 50%;
      background: var(--dot);
      cursor: pointer;
    }
    .dots > [aria-pressed='true'] {
      box-shadow:
        0 0 0 2px var(--sheet),
        0 0 0 4px var(--dot);
      scale: 0.84;
    }
  `,
})
export class ThemeColours {
  private readonly draft = inject(Draft);
  protected readonly colours = getInvoiceThemeColors().map((row) => row.color_code);
  private readonly theme = computed(() => this.draft.chosen().settings.invoiceThemeSettings);
  protected readonly isColoured = computed(() => this.theme().isInvoiceThemeColor);
  protected readonly now = computed(() => `#${decimalHexTwosComplement(this.theme().color)}`);
  /** The colour that documents have had so far, where it is none of those. */
  protected readonly own = computed(() => {
    const { color, isInvoiceThemeColor } = this.draft.stored().settings.invoiceThemeSettings;
    const code = `#${decimalHexTwosComplement(color)}`;
    return isInvoiceThemeColor && !this.colours.includes(code) ? code : null;
  });
  /** What it was before somebody looked at it in black and white. */
  private remembered: string | null = null;

  protected colour(): void {
    if (!this.isColoured()) this.change(this.remembered ?? this.now(), true);
  }

  protected takeColourAway(): void {
    if (!this.isColoured()) return;
    this.remembered = this.now();
    this.change(`#${decimalHexTwosComplement(grey)}`, false);
  }

  protected change(code: string, isInvoiceThemeColor: boolean): void {
    const invoiceThemeSettings = { ...this.theme(), color: hexToDecimal(code), isInvoiceThemeColor };
    this.draft.change({ settings: { invoiceThemeSettings } });
  }
}
