import { Component, computed, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { Account } from '../../../../../books/core/accounts/accounts.ts';
import { DialogFrame } from '../../../core/look/dialog-frame.ts';
import { Icon } from '../../../core/look/icon.ts';
import { IconButton } from '../../../core/look/icon-button.ts';
import { Dialogs } from '../../../core/services/dialogs.ts';
import { Notices } from '../../../core/services/notices.ts';
import { withDiscountPlace } from '../../../../../books/core/settings/settings.ts';
import { getTaxRateList, isCostlyTax, purchaseTax } from '../../../../../books/core/accounts/tax-accounts.ts';
import { QuickCreate } from '../../../forms/quick-create.ts';
import { SettingService } from '../../../forms/services/setting.ts';
import { withChangedTax, withDiscountOn } from '../changes.ts';
import type { OpenDocument } from '../open-document.ts';
import { asChanged, isInclusive, scopeOf } from '../../../forms/taxes/offered-taxes.ts';

const kindOf = (tax: Account): string => [scopeOf(tax), isInclusive(tax), !!tax.enable].join();

/** Where discounts stand, which taxes the document bears, and how each is reckoned. What is changed here shows on the document at once. */
@Component({
  selector: 'app-document-taxes',
  imports: [DialogFrame, Icon, IconButton, TranslocoPipe],
  template: `
    <app-dialog [heading]="(open.kind.lineAccounts ? 'TAX_LIST_SETTING' : 'TAXES_AND_DISCOUNT') | transloco">
      @if (open.isLocked()) {
        <p class="note">{{ 'LOCKED_BY_RETURN' | transloco }}</p>
      }
      @if (!open.kind.lineAccounts) {
        <fieldset [disabled]="open.isLocked()">
          <legend>{{ 'DIS_LABEL' | transloco }}</legend>
          @for (choice of scopes; track choice.flag) {
            <label class="ticked">
              <input
                type="radio"
                name="scope"
                [checked]="open.form().discountOnFlag === choice.flag"
                (change)="setDiscountOn(choice.flag)"
              />
              {{ choice.textKey | transloco }}
            </label>
          }
          @if (open.isOwn) {
            <p class="note">{{ 'HOLDS_FOR_NEW_DOCUMENTS' | transloco }}</p>
          }
        </fieldset>
        <h3>{{ 'TAX_LIST_SETTING' | transloco }}</h3>
      }
      @for (tax of taxes(); track tax.key) {
        <div class="row tax">
          <label class="ticked grow">
            <input
              #box
              type="checkbox"
              [attr.aria-label]="tax.name"
              [checked]="tax.carried === 'all'"
              [indeterminate]="tax.carried === 'some'"
              [disabled]="open.isLocked() || !tax.hasPlace || (tax.isOff && !tax.carried)"
              (change)="open.taxes.turn(tax.account, box.checked)"
            />
            <span>
              {{ tax.name }}
              <small
                >{{ tax.kindKey | transloco }} · {{ tax.scopeKey | transloco }}{{ tax.rates && ' · ' + tax.rates
                }}{{ tax.isCost ? ' · ' + ('TAX_IS_COST' | transloco) : '' }}</small
              >
            </span>
          </label>
          @if (tax.isOff) {
            <span class="tag">{{ 'SWITCHED_OFF' | transloco }}</span>
          }
          @if (!open.isLocked()) {
            <button
              icon="edit"
              [label]="'EDIT_NAMED' | transloco: { name: tax.name }"
              (click)="editTax(tax.key)"
            ></button>
          }
        </div>
      } @empty {
        <p class="soft">{{ 'NO_TAXES_YET' | transloco }}</p>
      }
      @if (lacking(); as names) {
        <p class="note">{{ 'AMOUNT_WITHOUT_TAXES' | transloco: { taxes: names } }}</p>
      }
      @if (!open.isLocked()) {
        <button type="button" class="btn" (click)="editTax()">
          <app-icon name="add" /> {{ 'NEW_TAX' | transloco }}
        </button>
      }
      <ng-container foot>
        <button type="button" class="btn main" (click)="dialog.close()">{{ 'DONE' | transloco }} <kbd>Esc</kbd></button>
      </ng-container>
    </app-dialog>
  `,
  styles: `
    fieldset {
      display: flex;
      gap: var(--s4);
      margin: 0 0 var(--s4);
      padding: 0;
      border: 0;
    }
    legend,
    h3 {
      margin: 0 0 var(--s2);
      padding: 0;
      font: 600 var(--text) / 20px var(--font);
    }
    .note {
      margin-bottom: var(--s4);
    }
    .tax + .note {
      margin-block: var(--s3) 0;
    }
    .tax {
      min-height: 48px;
      border-bottom: 1px solid var(--line);
    }
    .tax + .btn,
    p + .btn {
      margin-top: var(--s3);
    }
    small {
      display: block;
      color: var(--ink-faint);
      font-size: var(--text-s);
    }
  `,
})
export class DocumentTaxesComponent {
  protected readonly open = inject<{ open: OpenDocument }>(MAT_DIALOG_DATA).open;
  protected readonly dialog = inject(MatDialogRef);
  private readonly quickCreate = inject(QuickCreate);
  private readonly settings = inject(SettingService);
  private readonly notices = inject(Notices);
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);

  protected readonly scopes = [
    { flag: 0, textKey: 'ON_BILL' },
    { flag: 1, textKey: 'ON_ITEM' },
  ];
  protected readonly taxes = computed(() =>
    this.open.taxes.accounts().map((account) => ({
      account,
      key: account.uniqueKeyOfAccount,
      name: account.nameOfAccount,
      kindKey: isInclusive(account) ? 'TAX_IN_PRICE' : 'TAX_ON_TOP',
      scopeKey: scopeOf(account) ? 'ON_ITEM' : 'ON_BILL',
      rates: getTaxRateList(account.taxDetailEntity?.['defaultTaxes'])
        .map(({ taxValue }) => this.open.percent(taxValue ?? 0))
        .join(', '),
      isCost: isCostlyTax(account),
      isOff: this.open.taxes.isOff(account.uniqueKeyOfAccount),
      hasPlace: this.open.taxes.places(account).length > 0,
      carried: this.open.taxes.carried(account),
    })),
  );
  /** The taxes that a typed amount cannot bear. */
  protected readonly lacking = computed(() => {
    const isAmount = this.open.form().typedAmount !== null;
    const lacking = this.taxes().filter(({ hasPlace, isOff }) => isAmount && !hasPlace && !isOff);
    return lacking.map(({ name }) => name).join(', ');
  });

  protected async editTax(key?: string): Promise<void> {
    const edit = this.open.office().account(key);
    const { kind, isOwn, form, decimals, taxes } = this.open;
    const tax = await this.quickCreate.tax({ taxType: kind.taxType, edit, stored: !isOwn });
    // Who makes one here means it for this document, unless it is one for the other side of the business.
    const isFor = tax?.taxDetailEntity?.['taxType'] === kind.taxType;
    if (tax && !edit && isFor && taxes.places(tax).length) return taxes.turn(tax, true);
    const borne = taxes.accounts().find(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount === key);
    if (!tax || !edit || !borne) return;
    const changed = asChanged(borne, edit, tax);
    // Lines for which nothing changes keep their figures.
    if (kindOf(changed) !== kindOf(borne)) form.update((now) => withChangedTax(now, changed, decimals()));
  }

  /** Whoever writes a new document chooses for the next ones, too. */
  protected async setDiscountOn(flag: number): Promise<void> {
    const { draft, figures, form, offEach, settings } = this.open;
    const before = { form: form(), draft: draft(), total: figures().total };
    form.update((document) => withDiscountOn(document, flag, settings()));
    if (!flag) draft.update((line) => ({ ...line, discount: null }));
    if (figures().total !== before.total && !(await this.agreesTo(before.total))) {
      form.set(before.form);
      draft.set(before.draft);
      return;
    }
    offEach.set(null);
    const isPurchase = this.open.kind.taxType === purchaseTax;
    const places = withDiscountPlace(settings(), isPurchase, flag);
    if (!this.open.isOwn || (await this.settings.changeSettings(places))) return;
    this.notices.error('SOMETHING_WENT_WRONG', true);
  }

  /** Discounts that were given already do not go without a word. */
  private agreesTo(totalBefore: number): Promise<boolean> {
    const say = (key: string, values = {}) => this.texts.translate<string>(key, values);
    const [before, after] = [totalBefore, this.open.figures().total].map((total) => this.open.money(total, true));
    return this.dialogs.confirm({
      text: say('DISCOUNTS_WILL_GO', { before, after }),
      confirmButtonText: say('REMOVE_DISCOUNTS'),
    });
  }
}
