import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  signal,
  viewChildren,
} from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { accountTypeList, accountTypeOrderList } from '../../../books/core/accounts/account-kinds.ts';
import { purchase, tax } from '../../../books/core/accounts/account-types.ts';
import { shownFeatures } from '../../../books/core/settings/features.ts';
import { same } from '../../../books/core/json-text.ts';
import { generateUUID } from '../../../books/core/keys.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { journalFormOf, type JournalForm } from '../../../books/records/money/transactions.ts';
import { Office } from '../../../books/records/office.ts';
import { credit, debit, type Side } from '../../../books/records/record-types.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { RowKeys } from '../core/look/row-keys.ts';
import { IconButton } from '../core/look/icon-button.ts';
import { LeadsOn } from '../core/look/leads-on.ts';
import { Picker } from '../core/look/picker.ts';
import { Notices } from '../core/services/notices.ts';
import { AskedDossier } from '../forms/asked-dossier.ts';
import { EntryDate } from '../forms/entry-date.ts';
import { FormPage } from '../forms/form-page.ts';
import { Lookups } from '../forms/lookups.ts';
import { QuickCreate } from '../forms/quick-create.ts';
import { firstDate, followDay, isBeforeBooks, redated } from '../forms/services/first-date.ts';
import { Records } from '../forms/services/records.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';

interface Line {
  /** What is typed there, such as a new name, stays with its line when another one goes. */
  key: number;
  account: string | null;
  side: Side;
  amount: number | null;
}
type Draft = Omit<JournalForm, 'selectedAccounts'> & { lines: readonly Line[] };

const unbalanced = 'PLEASE_BALANCE_CREDIT_OR_DEBIT_AMT';
const emptyLine: Omit<Line, 'key'> = { account: null, side: credit, amount: null };

/** Any accounts against any others, for whoever knows debit and credit; both sides have to come to the same. */
@Component({
  selector: 'app-journal-editor',
  hostDirectives: [LeadsOn],
  imports: [AmountInput, EntryDate, FormPage, IconButton, Picker, RowKeys, TranslocoPipe],
  templateUrl: './journal-editor.html',
  styleUrl: './journal-editor.css',
})
export class JournalEditor {
  private readonly injector = inject(Injector);
  private readonly lookups = inject(Lookups);
  private readonly notices = inject(Notices);
  private readonly quickCreate = inject(QuickCreate);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly route = inject(ActivatedRoute).snapshot;
  protected readonly storedKey: string | undefined = this.route.params['journalId'];
  private readonly pickers = viewChildren(Picker);
  private readonly amounts = viewChildren<AmountInput>('amount');
  private readonly removers = viewChildren<IconButton, ElementRef<HTMLElement>>(IconButton, { read: ElementRef });
  private readonly noteField = viewChildren<ElementRef<HTMLElement>>('notes');

  private readonly asked = new AskedDossier(
    () => ({ records: this.storedKey ? [['journal', this.storedKey]] : [], numbers: { journal: 1 } }),
    this.route.data['dossier'],
  );
  private readonly office = computed(() => new Office(this.asked.books()));
  private readonly opened = this.openedForm();
  private readonly start: Draft = this.opened ? draftOf(this.opened) : this.newForm();
  protected readonly form = signal(this.start);
  /** The form as it stood when nothing had been entered. */
  private readonly safe = signal(this.start);
  private readonly found = signal<string | null>(null);
  /** What was found wrong, as long as no new name stands there that mends it. */
  protected readonly problem = computed(() => (this.found() === this.check(true) ? this.found() : null));
  /** The line whose amount was entered last. */
  private last = -1;
  protected readonly entries = inject(UnsavedEntries).watch(() => !same(this.form(), this.safe()));

  protected readonly sides = [
    { side: debit, titleKey: 'DEBIT' },
    { side: credit, titleKey: 'CREDIT' },
  ];
  protected readonly number = computed(() => this.form().number ?? this.asked.dossier().numbers['journal']?.[0] ?? '');
  /** The key of the line that is there to be written. */
  private readonly next = signal(this.start.lines.length);
  /** There is always one more line to write. */
  protected readonly lines = computed((): readonly Line[] => [
    ...this.form().lines,
    { ...emptyLine, key: this.next() },
  ]);
  protected readonly totals = computed(() => [debit, credit].map((side) => totalOn(side, this.form().lines)));
  /** What is missing in credit; negative, what is missing in debit. */
  protected readonly difference = computed(() => round2(this.totals()[0] - this.totals()[1]));

  /** Every account that the organisation uses, by kinds, each of them on one line only. */
  private readonly accounts = computed(() => {
    const { settings } = this.office();
    const features = shownFeatures(settings).flatMap(({ accountType }) => accountType);
    const isUsed = (type: number) => ![purchase, tax].includes(type) || features.includes(type);
    const order = accountTypeOrderList();
    return accountTypeList()
      .filter(({ id }) => isUsed(id))
      .sort((one, other) => order[one.id] - order[other.id])
      .flatMap(({ id, translated_key }) => {
        const note = this.texts.translate<string>(translated_key);
        return this.lookups.accountsOf([id]).map((choice) => ({ ...choice, note }));
      });
  });

  constructor() {
    if (!this.opened) followDay([this.form, this.safe], this.office, redated);
    afterNextRender(() => this.pickers().at(-1)?.focus());
  }

  protected choicesFor({ account }: Line) {
    const taken = new Set(this.form().lines.map((line) => line.account));
    const free = this.accounts().filter(({ key }) => key === account || !taken.has(key));
    return this.lookups.withChosen(free, this.office().account(account));
  }

  /** Its account was deleted since. */
  protected isGone = ({ account }: Line): boolean => !!account && !this.office().account(account);

  /** Where both sides differ, any of the amounts may be the wrong one. */
  protected isWrong({ amount, side }: Line, of: Side): boolean {
    const problem = this.problem();
    return problem === 'PLEASE_ADD_AMOUNT' ? !amount : problem === unbalanced && side === of;
  }

  private openedForm(): JournalForm | undefined {
    const stored = this.office().row('journal', this.storedKey);
    return stored && journalFormOf(stored);
  }

  private newForm(): Draft {
    const header = { key: generateUUID('JournalEntity'), number: null, notes: '' };
    return { ...header, date: firstDate(this.office()), lines: [] };
  }

  protected money = (amount: number): string => moneyText(amount, this.office().settings, false, 2, false);

  protected change(changes: Partial<Draft>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    this.found.set(null);
  }

  private changeLine(place: number, changes: Partial<Line>): void {
    const lines = [...this.form().lines];
    const isNew = place === lines.length;
    lines[place] = { ...this.lines()[place], ...changes };
    if (isNew) this.next.update((key) => key + 1);
    this.change({ lines });
  }

  /** A line that has no amount yet is offered what is missing. */
  protected pick(place: number, account: string | null): void {
    const line = this.form().lines[place];
    if (account === (line?.account ?? null)) return;
    const missing = this.difference();
    const offered = account && !line?.amount && missing;
    this.changeLine(place, {
      account,
      ...(offered && { amount: Math.abs(missing), side: missing > 0 ? credit : debit }),
    });
  }

  protected enter(place: number, side: Side, amount: number | null): void {
    const line = this.form().lines[place];
    if (amount === null && line?.side !== side) return;
    this.last = place;
    this.changeLine(place, { side, amount });
  }

  /** Whoever removes several lines stays where they stood. */
  protected remove(place: number): void {
    this.last = -1;
    this.change({ lines: this.form().lines.toSpliced(place, 1) });
    const goOn = () => (this.removers()[place]?.nativeElement ?? this.pickers().at(-1)!).focus();
    afterNextRender(goOn, { injector: this.injector });
  }

  /** From an account to its amount; where there is none yet, as the eye goes, to the first field for one. */
  protected focusAmount(place: number): void {
    const line = this.form().lines[place];
    this.focusSide(place, line?.amount ? line.side : debit);
  }

  private focusSide(place: number, side: Side): void {
    this.amounts()[2 * place + Number(side === credit)]?.focus();
  }

  /** From an amount to the next account, past an empty debit to credit; when nothing is missing any more, to the note. */
  protected goOn(event: Event, place: number, side: Side): void {
    event.preventDefault();
    if (side === debit && !this.form().lines[place]?.amount) return this.focusSide(place, credit);
    const isDone = this.form().lines.length > 1 && !this.difference() && place === this.form().lines.length - 1;
    const next = isDone ? undefined : this.pickers()[place + 1];
    (next ?? this.noteField()[0].nativeElement).focus();
  }

  protected async create(place: number, name: string): Promise<boolean> {
    const types = accountTypeList().map(({ id }) => id);
    const account = await this.quickCreate.account({ types, name, isAnyKind: true });
    if (account) this.pick(place, account.uniqueKeyOfAccount);
    this.focusAmount(place);
    return !!account;
  }

  /** But for accounts that are still to be made. */
  protected readonly isComplete = (): boolean => this.passes(true);

  private passes(isNamed = false): boolean {
    this.found.set(this.check(isNamed));
    // Any of them may be wrong, but the others had been looked at when this one came.
    if (this.found() === unbalanced) this.focusAmount(this.last);
    return !this.found();
  }

  private check(isNamed = false): string | null {
    const { lines } = this.form();
    const hasName = (place: number) => isNamed && !!this.pickers().at(place)?.newName();
    // An account that is chosen for the next line takes what is missing, and so does one that is still to be made.
    const takesRest = hasName(lines.length);
    if (takesRest && !this.difference()) return 'PLEASE_ADD_AMOUNT';
    if (!lines.length) return 'ADD_JOURNAL_ENTRY_TO_CONTINUE';
    if (lines.some((line, place) => (!line.account || this.isGone(line)) && !hasName(place)))
      return 'JOURNAL_LINE_WITHOUT_ACCOUNT';
    if (lines.some(({ amount }) => !(round2(amount ?? 0) > 0))) return 'PLEASE_ADD_AMOUNT';
    if (!takesRest && (this.difference() || lines.length < 2)) return unbalanced;
    return isBeforeBooks(this.form().date, this.office()) ? 'DATE_BEFORE_BOOKS' : null;
  }

  protected readonly store = async (): Promise<boolean> => {
    if (!this.passes()) return false;
    const { lines, ...header } = this.form();
    const selectedAccounts = lines.map(({ account, side, amount }) => ({
      uniqueKeyOfAccount: account!,
      amount: round2(amount ?? 0),
      crDrType: side,
    }));
    const saved = await this.records.saveWritten('journal', { ...header, selectedAccounts }, this.opened);
    const [record] = saved.status === 200 ? saved.data['journalList'] : [];
    const isStored = this.notices.outcome(saved, { key: 'TRANSACTION_SAVED', of: { number: record?.['journalNo'] } });
    if (isStored && !this.router.currentNavigation()) this.leave();
    return isStored;
  };

  protected leave(): void {
    void this.router.navigateByUrl(this.route.data['from'] ?? '/journal-entries');
  }
}

const totalOn = (wanted: Side, lines: readonly Line[]): number =>
  round2(sumOf(lines, ({ side, amount }) => (side === wanted ? round2(amount ?? 0) : 0)));

const draftOf = ({ selectedAccounts, ...header }: JournalForm): Draft => ({
  ...header,
  lines: selectedAccounts.map(({ uniqueKeyOfAccount, amount, crDrType }, key) => ({
    key,
    account: uniqueKeyOfAccount,
    amount,
    side: crDrType,
  })),
});
