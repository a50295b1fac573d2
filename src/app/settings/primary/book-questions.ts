import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import { withParts, type Chosen } from '../../../../books/core/settings/chosen.ts';
import { dayOf, unknownBeginning, type Day } from '../../../../books/core/days/days.ts';
import { currencyOf, isUncounted } from '../../../../books/core/settings/setting-changes.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import { dayLabel } from '../../../../books/core/days/typed-day.ts';
import { Books } from '../../core/books/books.ts';
import { Dialogs } from '../../core/services/dialogs.ts';

/** What is asked before the books of a business that has long begun are read in another way. */
@Injectable({ providedIn: 'root' })
export class BookQuestions {
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);

  /** Whether the books may open on that day: what lies before it counts no more. */
  async mayOpenOn(now: DeviceSettings, before: DeviceSettings): Promise<boolean> {
    const [day, opened] = [now, before].map((settings) => dayOf(settings.bookKeepingStartDate));
    if (day === opened) return true;
    return this.dialogs.confirm({
      title: this.text('BOOK_OPENING_DATE'),
      text: [
        this.text('CHANGING_BOOK_OPENING_DATE'),
        ...(await this.hiddenBefore(day, now)),
        ...this.openingsOn(day, opened, now),
      ],
      confirmButtonText: this.text('CHANGE_IT'),
    });
  }

  /** The opening day moves along with the financial year only when the user wants it. */
  async openWithYear(now: Chosen): Promise<Chosen | boolean> {
    const { bookKeepingStartDate, fyYearFromDate } = now.settings;
    const [opened, day] = [bookKeepingStartDate, fyYearFromDate].map((stamp) => dayOf(stamp));
    if (opened === day || opened === unknownBeginning) return true;
    const moves = await this.dialogs.ask({
      title: this.text('BOOK_OPENING_DATE'),
      body: [
        this.text('OPEN_BOOKS_WITH_YEAR', {
          day: this.label(day, now.settings),
          opened: this.label(opened, now.settings),
        }),
        ...(await this.hiddenBefore(day, now.settings)),
        ...this.openingsOn(day, opened, now.settings),
      ],
      buttons: [
        { text: this.text('MOVE_OPENING_DAY'), result: true },
        { text: this.text('LEAVE_OPENING_DAY'), result: false, main: true },
      ],
    });
    if (moves === undefined) return false;
    return moves ? withParts(now, { settings: { bookKeepingStartDate: fyYearFromDate } }) : true;
  }

  private openingsOn = (day: Day, opened: Day, settings: DeviceSettings): string[] =>
    day > opened ? [this.text('OPENINGS_MUST_FOLLOW', { day: this.label(day, settings) })] : [];

  /** What was open on an earlier day would go on counting, also for whoever has paid since. */
  leadToOpenings(now: DeviceSettings, before: DeviceSettings): void {
    if (dayOf(now.bookKeepingStartDate) <= dayOf(before.bookKeepingStartDate)) return;
    // Who has chosen another screen meanwhile is on the way there.
    if (this.router.currentNavigation()) return;
    void this.router.navigateByUrl('/accounts/manage-opening-balance');
  }

  /** The stock of products that were there before is only counted once somebody says so. */
  leadToProducts(now: DeviceSettings, before: DeviceSettings): void {
    if (!now.inventoryEnable || before.inventoryEnable || this.router.currentNavigation()) return;
    if (!this.books.rows('product').some(isUncounted)) return;
    void this.router.navigateByUrl('/inventory/manage-inventory');
  }

  /** With stock, goods cost something when they are sold; without it, when they are bought. */
  async mayValueAnew(now: DeviceSettings, before: DeviceSettings): Promise<boolean> {
    const method = (settings: DeviceSettings) => settings.inventoryEnable && settings.inventoryValuationMethod;
    if (method(now) === method(before) || !(await this.books.ask('recordedDays', {})).first) return true;
    return this.dialogs.confirm({
      title: this.text('PAST_PROFITS_CHANGE'),
      text: this.text('PAST_PROFITS_CHANGE_TXT'),
      confirmButtonText: this.text('CHANGE_IT'),
    });
  }

  /** Nothing is converted. */
  async mayChangeCurrency(now: DeviceSettings, before: DeviceSettings): Promise<boolean> {
    const [from, to] = [before, now].map((settings) => currencyOf(settings));
    if (from === to || !(await this.books.ask('recordedDays', {})).first) return true;
    return this.dialogs.confirm({
      title: this.text('CURRENCY_CHANGES'),
      text: this.text('CURRENCY_CHANGES_TXT', { from, to }),
      confirmButtonText: this.text('CHANGE_IT'),
    });
  }

  wantsTaxInvoices(): Promise<boolean> {
    return this.dialogs.confirm({
      title: this.text('NEW_TAX_INVOICE_TEMPLATE_TITLE'),
      text: ['TAX_INVOICE_INFO_INTRO', 'TAX_INVOICE_INFO_DETAILS', 'TAX_INVOICE_ENABLED_FOOTER_NOTE'].map((key) =>
        this.text(key),
      ),
      confirmButtonText: this.text('ENABLE_TAX_INVOICE'),
    });
  }

  private async hiddenBefore(day: Day, settings: DeviceSettings): Promise<string[]> {
    const { first } = await this.books.ask('recordedDays', {});
    if (!first || first >= day) return [];
    const days = { first: this.label(first, settings), day: this.label(day, settings) };
    return [this.text('HIDDEN_BEFORE_OPENING', days)];
  }

  private label = (day: Day, { dateFormat }: DeviceSettings) =>
    dayLabel(day, dateFormat === 1, this.texts.getActiveLang());

  private text = (key: string, of: object = {}): string => this.texts.translate(key, of as never);
}
