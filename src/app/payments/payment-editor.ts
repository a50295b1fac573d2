/*
 * Shows one payment on its form and turns what is pressed and typed into changes of the draft that
 * OpenPayment holds. The component provides that OpenPayment itself, so each editor has its own,
 * and the computed values here only read from it. Saving runs from submit through store: the
 * fields are checked, a payment in an unusual direction is asked about, OpenPayment saves, and the
 * screen moves on to a receipt or back. A write-off joins that same path, while setting off
 * returns is stored by itself and leaves the draft open.
 */
import { afterNextRender, Component, computed, inject, signal, viewChild } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { moneyTypes } from '../../../books/core/accounts/account-types.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { tagTones } from '../../../books/core/tables/table.ts';
import { paymentTags } from '../../../books/lists/invoices.ts';
import type { OpenItem, Settled } from '../../../books/records/money/open-items.ts';
import { paymentSeries } from '../../../books/records/money/payment-records.ts';
import { credit, debit, opposite, type Side } from '../../../books/records/record-types.ts';
import { SessionCache } from '../core/caches.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { Icon } from '../core/look/icon.ts';
import { LeadsOn } from '../core/look/leads-on.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { MoreMenu, type Way } from '../core/look/more-menu.ts';
import { newlyNamed, Picker, unmended } from '../core/look/picker.ts';
import { RowKeys } from '../core/look/row-keys.ts';
import { isWanted } from '../core/places.ts';
import { typingElsewhere } from '../core/pressed-keys.ts';
import { sameScreen } from '../core/same-screen.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { writtenDay } from '../core/services/written-day.ts';
import { EntryDate } from '../forms/entry-date.ts';
import { Lookups } from '../forms/lookups.ts';
import { MoneyLeft } from '../forms/money-left.ts';
import { PageFoot } from '../forms/page-foot.ts';
import { backTo, recordBehind } from '../forms/payments-behind.ts';
import { QuickCreate } from '../forms/quick-create.ts';
import { RecordNumber } from '../forms/record-number.ts';
import { Records } from '../forms/services/records.ts';
import { Settling } from '../forms/payments/settling.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import { Vouchers } from '../lists/vouchers.ts';
import { OpenPayment } from './open-payment.ts';
import { WriteOffDialog } from './write-off-dialog.ts';

/** Whoever wants no receipts says so once, until the window is closed. */
const noReceiptsKey = 'isDisableReceiptCreation';

/** Money that comes from nobody who buys, and goes to nobody who sells. */
const others = [
  { address: '/capital-transaction/add-transaction', titleKey: 'LOANS_AND_OWN_MONEY', needs: 109 },
  { address: '/accounts/tax-account', titleKey: 'TAX_ACCOUNTS', needs: 110 },
];

/** The screen on which every payment of a customer or to a supplier is written down, and finds what it pays. */
@Component({
  selector: 'app-payment-editor',
  hostDirectives: [LeadsOn],
  providers: [OpenPayment],
  imports: [
    AmountInput,
    EntryDate,
    Icon,
    LoadingBtn,
    MoneyLeft,
    MoreMenu,
    PageFoot,
    Picker,
    RecordNumber,
    RowKeys,
    TranslocoPipe,
  ],
  templateUrl: './payment-editor.html',
  styleUrls: ['../forms/editor-page.css', './payment-editor.css'],
})
export class PaymentEditor {
  protected readonly open = inject(OpenPayment);
  protected readonly lookups = inject(Lookups);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly quickCreate = inject(QuickCreate);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  /**
   * Taken once, when the screen is made. Both leave and writeReceipt use it; where there is none,
   * leave goes to the list of the draft's side.
   */
  private readonly from = recordBehind(inject(ActivatedRoute).snapshot);
  private readonly settling = inject(Settling);
  private readonly texts = inject(TranslocoService);
  private readonly vouchers = inject(Vouchers);

  private readonly party = viewChild<Picker>('party');
  private readonly amount = viewChild<AmountInput>('amount');
  private readonly account = viewChild<Picker>('account');
  private readonly date = viewChild<EntryDate>('date');
  protected readonly problem = computed(() =>
    unmended(this.open.problem(), { party: this.party(), account: this.account() }),
  );

  protected readonly sides = [
    { side: debit, titleKey: 'RECEIVED' },
    { side: credit, titleKey: 'PAID_LABEL' },
  ];
  protected readonly isReceived = computed(() => this.open.draft().side === debit);
  protected readonly series = computed(() => paymentSeries(this.open.draft().side));
  protected readonly parties = computed(() =>
    this.lookups.withChosen(this.lookups.partyChoices(this.open.draft().side), this.open.party()),
  );
  protected readonly elsewhere = computed(() => others.filter((place) => isWanted(place, this.open.office().settings)));
  protected readonly accounts = computed(() =>
    this.lookups.withChosen(this.lookups.cashAndBank(), this.open.office().account(this.open.draft().account)),
  );
  /** What a stored payment settles is open here as long as it is being changed: that is not given up. */
  protected readonly canWriteOff = computed(() => {
    const { isStored, isTracked, items, party, stillOwed } = this.open;
    // leftOf answers with a number, so a document counts as soon as its remainder is not zero: 100
    // open and 60 taken leaves 40, and the offer is made. Without tracking there are no items to
    // look at, and the party's whole balance after this payment decides instead.
    const isOwed = isTracked() ? !isStored && items().some(this.leftOf) : stillOwed() > 0;
    return this.isReceived() && !!party() && isOwed;
  });
  /** Whose returns are left as they are. */
  protected readonly notNow = signal<string | null>(null);
  /** What came back can pay for what was sold or bought, before any money does. */
  protected readonly asksAboutReturns = computed(() => {
    const { returns, items, draft } = this.open;
    const isOpen = items().some(({ store }) => store === 'sale' || store === 'purchase');
    // The key of the party is kept, not a plain yes or no, so putting the question off for one
    // party does not silence it for the next one chosen.
    return isOpen && returns().length > 0 && this.notNow() !== draft().party;
  });
  /** What can be done with a stored payment beside changing it. */
  protected readonly ways = computed((): readonly Way[] => {
    const { isStored, isMissing, office, draft } = this.open;
    const { key, side } = draft();
    if (!isStored || isMissing) return [];
    // Both titles lead to the same place; only the wording depends on whether a receipt already
    // names this payment.
    const receipt: Way = {
      titleKey: office().naming('receipt', key).length ? 'SHOW_THE_RECEIPT' : 'WRITE_A_RECEIPT',
      icon: 'receipt',
      run: () => this.writeReceipt(key),
    };
    return [
      ...(side === debit ? [receipt] : []),
      {
        titleKey: 'SHOW_VOUCHER',
        icon: 'menu_book',
        run: () => void this.vouchers.open({ key: `payment ${key}`, isFixed: true }),
      },
      { titleKey: 'DELETE', icon: 'delete', run: () => void this.remove(key) },
    ];
  });
  protected readonly tags = paymentTags;
  protected readonly tones = tagTones;

  /**
   * The cache holds the refusal, not the wish: "true" there means no receipts, and an empty cache
   * means that they are written. setReceipt therefore stores the opposite of what it is given, as
   * text.
   */
  protected readonly writesReceipt = signal(SessionCache.getCache(noReceiptsKey) !== 'true');
  private readonly entries = inject(UnsavedEntries).watch(() => this.open.isTouched());
  protected readonly isSaving = this.entries.isSaving;

  constructor() {
    // The fields are found by viewChild and exist only once the template has been drawn, so the
    // focus has to wait for that. With a party already in the draft, the amount is the next thing
    // to type.
    afterNextRender(() => (this.open.draft().party ? this.amount() : this.party())?.focus());
  }

  protected readonly dayText = writtenDay();

  protected takenOf = ({ record }: OpenItem): number => this.open.takes().get(record) ?? 0;

  /**
   * Rounded because a plain difference can miss the cent: 0.3 − 0.1 gives 0.19999999999999998. The
   * comparisons with zero in canWriteOff and writeOff rely on a fully paid document leaving
   * exactly 0.
   */
  protected leftOf = (item: OpenItem): number => round2(item.open - this.takenOf(item));

  protected turn(side: Side): void {
    // Pressing the side that is already chosen must do nothing, since a turn drops the typed
    // number, the ticks and the parts shared out among the documents.
    if (side !== this.open.draft().side) this.open.turn({ side });
    this.party()?.focus();
  }

  /** What a payment the odd way would mean, and how it is turned round. */
  protected readonly odd = computed(() => {
    if (!this.open.isOddWay()) return null;
    const of = { name: this.lookups.nameOf(this.open.party()) };
    // An odd way is always one that goes back, so money received here comes from a supplier, and
    // money paid goes to a customer.
    return this.isReceived()
      ? { saysKey: 'SUPPLIER_GIVES_MONEY', turnKey: 'YOU_PAY_NAMED', of }
      : { saysKey: 'CUSTOMER_GETS_MONEY', turnKey: 'NAMED_PAYS_YOU', of };
  });

  /** Whoever looks at the paper has not read that; turned round, the payment is looked at before it is saved. */
  private async isMeantSo(): Promise<boolean> {
    // Quick hands don't wait until it is known what was paid before.
    if (this.open.goesBack()) await this.open.whenKnown();
    // Read only after the wait: as long as the open documents are not known, isOddWay is false and
    // the question would be passed over.
    const odd = this.odd();
    if (!odd) return true;
    const say = (key: string) => this.texts.translate<string>(key, odd.of);
    // There are three outcomes. True lets store go on, false turns the payment round and ends this
    // attempt to save, and closing the dialog gives neither, which also ends it but leaves the
    // draft alone.
    const isSo = await this.dialogs.ask<boolean>({
      title: say('ALERT'),
      body: [say(odd.saysKey)],
      buttons: [
        { text: say('THAT_IS_RIGHT'), result: true },
        { text: say(odd.turnKey), result: false, main: true },
      ],
    });
    // Whoever only closes the question leaves it as it was.
    if (isSo === false) this.turnRound();
    return !!isSo;
  }

  /** The same money, the other way. */
  protected turnRound(): void {
    // Party and amount stay as they are; the number and the choice of documents go, because the
    // other side has its own series and its own documents.
    this.open.turn({ side: opposite(this.open.draft().side) });
    this.amount()?.focus();
  }

  protected readonly createParty = async (name: string): Promise<boolean> => {
    const party = await this.quickCreate.party({ side: this.open.draft().side, name });
    // This goes through turn and not change, because the choice made among the former party's
    // documents must not be carried over to the new one.
    if (party) this.open.turn({ party: party.uniqueKeyOfAccount });
    this.amount()?.focus();
    return !!party;
  };

  protected readonly createAccount = async (name: string): Promise<boolean> => {
    const account = await this.quickCreate.account({ types: moneyTypes, name });
    if (account) this.open.change({ account: account.uniqueKeyOfAccount });
    this.account()?.focus();
    return !!account;
  };

  protected async writeOff(): Promise<void> {
    const { party, items, isTracked, stillOwed, total } = this.open;
    // A payment that is typed pays first: only what it leaves is given up, and both are saved together.
    const paying = isTracked() ? total() : 0;
    if (paying && !this.check(true)) return;
    // The copies carry what this payment leaves as their open amount: 100 open with 60 taken goes
    // in as 40, and a document that is fully taken drops out.
    const left = items().flatMap((item) => (this.leftOf(item) > 0 ? { ...item, open: this.leftOf(item) } : []));
    // The comparison with 0 binds before ===, so the first pass keeps documents that this payment
    // pays in part and the second those it does not touch. takenOf still works on the copies, as
    // it looks only at their record.
    const [partlyPaid, others] = [true, false].map((isPaid) =>
      left.filter((item) => this.takenOf(item) > 0 === isPaid),
    );
    const question = { party: party()!, items: [...partlyPaid, ...others], balance: stillOwed(), paying };
    const givesUp = await this.dialogs.open<Settled>(WriteOffDialog, question, { width: '440px' }).result;
    // What is given up travels through submit and store into the one call that saves the payment.
    if (givesUp) this.submit(givesUp);
    else this.open.settledOtherwise();
  }

  protected async setOff({ record: key, number }: OpenItem): Promise<void> {
    const { uniqueKeyOfAccount: party, nameOfAccount: partyName } = this.open.party()!;
    await this.settling.setOff({ key, number, party, partyName });
    // This runs whatever came of the dialog. It only moves the point from which the draft counts
    // as touched, and not even that while there is a total or a note.
    this.open.settledOtherwise();
  }

  protected readonly isSettingOff = signal(false);
  /** Until it is known what is open after it: pressed twice, it would find nothing. */
  protected async setAllOff(): Promise<void> {
    const name = this.isReceived() ? 'saleReturn' : 'purchaseReturn';
    // Taken before the waiting begins and asked after it, so that the focus is not pulled to the
    // amount while somebody types in another place.
    const isElsewhere = typingElsewhere();
    this.isSettingOff.set(true);
    const saved = await this.records.save('allSetOffs', { party: this.open.party()!.uniqueKeyOfAccount, name });
    if (saved.status === 200) this.notices.success('RETURNS_HAVE_PAID', true);
    else this.notices.error(saved.refusal ?? 'SOMETHING_WENT_WRONG', true);
    this.open.settledOtherwise();
    // allSettled does not reject, so even when the renewal fails the flag is cleared below and the
    // button does not stay blocked.
    await Promise.allSettled([this.open.whenKnown()]);
    this.isSettingOff.set(false);
    if (!isElsewhere()) this.amount()?.focus();
  }

  protected setReceipt(isWritten: boolean): void {
    this.writesReceipt.set(isWritten);
    SessionCache.setCache(noReceiptsKey, String(!isWritten));
  }

  private async remove(key: string): Promise<void> {
    // Deleting waits for an answer, and the user may have moved on by then; leaving is right only
    // if this screen is still the one shown.
    const isStillHere = sameScreen(this.router);
    if (!(await this.records.deleteOnDemand(['payment'], [key]))) return;
    // Of what is gone nothing can be lost.
    this.entries.isDone = true;
    if (isStillHere()) this.leave();
  }

  protected leave(): void {
    void this.router.navigateByUrl(this.from ?? `/payments/${this.open.draft().side}`);
  }

  /**
   * The side in the path is fixed because both callers come here only for money received.
   */
  private writeReceipt(payment: string): void {
    const queryParams = this.from ? backTo(this.from) : {};
    void this.router.navigate(['/payments/1', payment, 'add-receipt'], { queryParams });
  }

  protected submit(givesUp?: Settled): void {
    if (!this.open.isMissing)
      void this.entries.save(
        () => this.store(givesUp),
        () => this.check(true),
      );
  }

  /**
   * With isNamed, a party or account that has been named but is still to be made is not counted as
   * missing. submit and writeOff check in this way first; store checks again without it, so by
   * then the records must be there.
   */
  private check(isNamed = false): boolean {
    const [party, account] = [this.party(), this.account()];
    const fields = { party, amount: this.amount(), account, date: this.date() };
    const isComplete = this.open.check(isNamed ? newlyNamed({ party, account }) : []);
    const place = this.open.problem()?.place;
    // Trouble with the documents has no single field to focus, so it is only shown.
    if (place && place !== 'documents') fields[place]?.focus();
    return isComplete;
  }

  /**
   * Answers true only once the payment is stored; a failed check, an answer against the odd way or
   * a refusal all end with nothing.
   */
  private async store(givesUp?: Settled): Promise<boolean | void> {
    if (!this.check() || !(await this.isMeantSo())) return;
    const saved = await this.open.save(givesUp);
    if (saved.status !== 200) {
      if (saved.refusal !== 'DISK_FULL') this.notices.error(saved.refusal ?? 'PAYMENT_CREATION_FAILED', true, saved.of);
      return;
    }
    // The number is taken from the stored record, since the draft's own is null as long as nobody
    // typed one.
    const [{ uniqueKeyPayment, paymentNo: number }] = saved.data['paymentList'];
    const amount = givesUp && this.open.money(givesUp.amount);
    this.notices.success(givesUp ? 'PAYMENT_SAVED_REST_WRITTEN_OFF' : 'PAYMENT_SAVED', true, { number, amount });
    // A navigation already under way keeps its goal: starting another one here would cancel it.
    if (this.router.currentNavigation()) return true;
    const isTold = this.isReceived() && this.writesReceipt();
    if (isTold) this.writeReceipt(uniqueKeyPayment);
    else this.leave();
    return true;
  }
}
