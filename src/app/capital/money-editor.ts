import { Location, NgTemplateOutlet } from '@angular/common';
import { afterNextRender, Component, computed, ElementRef, inject, Injector, signal, viewChild } from '@angular/core';
import { ActivatedRoute, Router, RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { moneyTypes } from '../../../books/core/accounts/account-types.ts';
import { moneyKinds, type MoneyKindName } from '../../../books/core/money/money-kinds.ts';
import { moneyEntries } from '../../../books/records/money/money-form.ts';
import { debit } from '../../../books/records/record-types.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { ArrowSteps } from '../core/look/arrow-steps.ts';
import { LeadsOn } from '../core/look/leads-on.ts';
import { newlyNamed, Picker, unmended } from '../core/look/picker.ts';
import { SearchField } from '../core/look/search-field.ts';
import { isWanted } from '../core/places.ts';
import { Notices } from '../core/services/notices.ts';
import { EntryDate } from '../forms/entry-date.ts';
import { Lookups } from '../forms/lookups.ts';
import { PageFoot } from '../forms/page-foot.ts';
import { EarlierPayments } from '../forms/payments/earlier-payments.ts';
import { Payable } from '../forms/payments/payable.ts';
import { ledgerBehind, paymentsBehind } from '../forms/payments-behind.ts';
import { PaymentsPanel } from '../forms/payments/payments-panel.ts';
import { QuickCreate } from '../forms/quick-create.ts';
import { RecordNumber } from '../forms/record-number.ts';
import { usesTaxes } from '../forms/taxes/offered-taxes.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import { EffectLine } from './effect-line.ts';
import { accountKeys, amountKeyOf, findElsewhere, findHappenings } from './money-questions.ts';
import { OpenMoney } from './open-money.ts';

/** One screen for whatever happens to money beside buying and selling: what it was, and what that asks for. */
@Component({
  selector: 'app-money-editor',
  hostDirectives: [LeadsOn],
  providers: [OpenMoney, { provide: Payable, useExisting: OpenMoney }],
  imports: [
    AmountInput,
    ArrowSteps,
    EffectLine,
    EntryDate,
    NgTemplateOutlet,
    PageFoot,
    PaymentsPanel,
    Picker,
    RecordNumber,
    RouterLink,
    SearchField,
    TranslocoPipe,
  ],
  templateUrl: './money-editor.html',
  styleUrl: './money-editor.css',
})
export class MoneyEditor {
  protected readonly open = inject(OpenMoney);
  protected readonly lookups = inject(Lookups);
  private readonly earlier = inject(EarlierPayments);
  private readonly injector = inject(Injector);
  private readonly location = inject(Location);
  private readonly notices = inject(Notices);
  private readonly quickCreate = inject(QuickCreate);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly route = inject(ActivatedRoute).snapshot;
  protected readonly entries = inject(UnsavedEntries).watch(() => this.open.isTouched());

  private readonly search = viewChild(SearchField);
  private readonly account = viewChild<Picker>('account');
  private readonly counterpart = viewChild<Picker>('counterpart');
  private readonly amount = viewChild<AmountInput>('amount');
  private readonly extra = viewChild<AmountInput>('extra');
  private readonly date = viewChild<EntryDate>('date');
  private readonly payments = viewChild(PaymentsPanel);
  protected readonly problem = computed(() =>
    unmended(this.open.problem(), { account: this.account(), counterpart: this.counterpart() }),
  );

  protected readonly kinds = moneyKinds;
  protected readonly term = signal('');
  private readonly say = (key: string): string => this.texts.translate(key);
  protected readonly found = computed(() => findHappenings(this.term(), this.say));
  protected readonly elsewhere = computed(() =>
    findElsewhere(this.term(), this.say).filter((place) => isWanted(place, this.open.office().settings)),
  );

  protected readonly accountKey = computed(() => accountKeys[this.open.what().account ?? 0]);
  protected readonly usesTaxes = usesTaxes;
  protected readonly amountKey = computed(() => amountKeyOf(this.open.form().kind));
  protected readonly extraKey = computed(() => {
    const { extra } = this.open.what();
    if (extra === 'gain') return this.open.form().turn > 0 ? 'GAIN_AMOUNT' : 'LOSS_AMOUNT';
    return extra === 'price' ? 'SELLING_PRICE' : 'INTEREST';
  });
  protected readonly counterpartKey = computed(() => {
    const isReceived = this.open.side === debit;
    if (this.open.form().isLater) return isReceived ? 'CUSTOMER' : 'SUPPLIER';
    return isReceived ? 'INTO' : 'OUT_OF_ACCOUNT';
  });
  protected readonly accounts = computed(() => {
    const { account } = this.open.what();
    const chosen = this.open.office().account(this.open.form().account);
    return account ? this.lookups.withChosen(this.lookups.accountsOf([account]), chosen) : [];
  });
  protected readonly moneyAccounts = computed(() =>
    this.lookups.withChosen(this.lookups.cashAndBank(), this.open.office().account(this.open.form().money)),
  );
  protected readonly posted = computed(() => moneyEntries(this.open.entered(), this.open.office()));
  /** What an investment can have done beside bringing its money. */
  protected readonly turns = computed(() => [
    ...(this.open.what().extra === 'gain' ? [{ turn: 0, titleKey: 'NEITHER' } as const] : []),
    { turn: 1, titleKey: 'GAIN' } as const,
    { turn: -1, titleKey: 'LOSS' } as const,
  ]);

  constructor() {
    const name = this.route.queryParamMap.get('name');
    if (name) afterNextRender(() => this.account()?.enterName(name));
    else if (this.route.params['kind']) this.begin();
    else afterNextRender(() => this.search()?.focus());
    // What the address names may stand far below.
    const page: HTMLElement = inject(ElementRef).nativeElement;
    afterNextRender(() => page.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' }));
  }

  /** Where typing goes on once it is known what has happened. */
  private begin(): void {
    afterNextRender(() => (this.open.form().account || !this.account() ? this.amount() : this.account())?.focus(), {
      injector: this.injector,
    });
  }

  protected choose(kind: MoneyKindName): void {
    this.open.turn(kind);
    this.location.replaceState(`/capital-transaction/add-transaction/${kind}`, '', history.state);
    this.begin();
  }

  protected chooseFirst(event: Event): void {
    event.preventDefault();
    const kind = this.term() ? this.found()[0]?.kinds[0] : this.open.form().kind;
    if (kind) this.choose(kind);
    else if (this.elsewhere().length) void this.router.navigateByUrl(this.elsewhere()[0].address);
  }

  protected readonly createAccount = async (name: string): Promise<boolean> => {
    const wanted = { types: [this.open.what().account!], name, isOld: this.open.isOfOld() };
    const account = await this.quickCreate.account(wanted);
    if (account) this.open.change({ account: account.uniqueKeyOfAccount });
    this.amount()?.focus();
    return !!account;
  };

  protected readonly createMoney = async (name: string): Promise<boolean> => {
    const account = await this.quickCreate.account({ types: moneyTypes, name });
    if (account) this.open.change({ money: account.uniqueKeyOfAccount });
    this.counterpart()?.focus();
    return !!account;
  };

  protected readonly createParty = async (name: string): Promise<boolean> => {
    const party = await this.quickCreate.party({ side: this.open.side, name });
    if (party) this.open.change({ party: party.uniqueKeyOfAccount });
    this.counterpart()?.focus();
    return !!party;
  };

  protected leave(): void {
    void this.router.navigateByUrl(paymentsBehind(this.route) ?? ledgerBehind(this.route) ?? '/capital-transaction');
  }

  protected readonly store = async (): Promise<boolean> => {
    await this.open.learnWorth();
    if (!this.check()) return false;
    if (this.payments()?.finish() === false) return false;
    const { key, isLater } = this.open.form();
    const withdrawn = this.open.isOwedNoMore()
      ? await this.earlier.sameMoney(this.open.kind.store, key, !isLater)
      : undefined;
    if (withdrawn === null) return false;
    const saved = await this.open.save(withdrawn);
    const [record] =
      saved.status === 200 ? (saved.data['capitalTransactionList'] ?? saved.data['otherIncomeList']) : [];
    const isStored = this.notices.outcome(saved, { key: 'TRANSACTION_SAVED', of: { number: record?.['formatNo'] } });
    if (isStored && !this.router.currentNavigation()) this.leave();
    return isStored;
  };

  /** But for accounts and people that are still to be made. */
  protected readonly isComplete = (): boolean => this.check(true);

  private check(isNamed = false): boolean {
    const [account, counterpart] = [this.account(), this.counterpart()];
    const fields = { account, counterpart, amount: this.amount(), extra: this.extra(), date: this.date() };
    const isRight = this.open.check(isNamed ? newlyNamed({ account, counterpart }) : []);
    if (!isRight) fields[this.open.problem()!.place]?.focus();
    return isRight;
  }
}
