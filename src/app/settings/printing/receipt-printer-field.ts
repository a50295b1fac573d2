import { Component, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { ReceiptPrinter } from '../../output/receipt-printer.ts';
import { Draft } from '../frame/draft.ts';

/** Which printer of this computer prints receipts. Other computers have others: it is kept here, at once. */
@Component({
  selector: 'app-receipt-printer-field',
  imports: [Icon, RouterLink, TranslocoPipe],
  template: `
    <label class="field">
      <span>{{ 'RECEIPT_PRINTER' | transloco }}</span>
      <input
        #name
        class="input"
        list="receipt-printers"
        autocomplete="off"
        [placeholder]="'USUAL_PRINTER' | transloco"
        [value]="printer.name()"
        (change)="printer.choose(name.value.trim())"
      />
      <datalist id="receipt-printers">
        @for (known of printers(); track known) {
          <option [value]="known"></option>
        }
      </datalist>
    </label>
    <p class="note">{{ 'RECEIPT_PRINTER_NOTE' | transloco }}</p>
    <ul class="soft">
      <li>{{ 'THERMAL_PRINTER_SETTINGS_WARNING_MSG_ONE' | transloco }}</li>
      <li>{{ 'THERMAL_PRINTER_SETTINGS_WARNING_MSG_TWO' | transloco }}</li>
    </ul>
    <a
      class="btn"
      routerLink="/settings/thermal-printer-settings"
      [queryParams]="{ printType: draft.chosen().printing.printSetting }"
    >
      {{ 'REVIEW_THERMAL_PRINTER_SETTINGS' | transloco }} <app-icon name="arrow_forward" />
    </a>
  `,
  styles: `
    .note {
      margin-top: 4px;
    }
    ul {
      margin: var(--s4) 0;
      padding-left: var(--s4);
    }
  `,
})
export class ReceiptPrinterField {
  protected readonly printer = inject(ReceiptPrinter);
  protected readonly draft = inject(Draft);
  protected readonly printers = signal<readonly string[]>([]);

  constructor() {
    void this.printer.known().then((names) => this.printers.set(names));
  }
}
