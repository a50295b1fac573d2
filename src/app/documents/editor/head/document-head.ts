import {
  afterNextRender,
  ChangeDetectorRef,
  Component,
  computed,
  effect,
  type ElementRef,
  inject,
  Injector,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyTypes } from '../../../../../books/core/accounts/account-types.ts';
import { dayOf, stampOf, type Day } from '../../../../../books/core/days/days.ts';
import { DayInput } from '../../../core/look/day-input.ts';
import { IconButton } from '../../../core/look/icon-button.ts';
import { choiceFor } from '../../../core/look/list-keys.ts';
import { newlyNamed, Picker, unmended } from '../../../core/look/picker.ts';
import { isStillIn } from '../../../core/look/still-in.ts';
import { invoiceDueDateOption } from '../../../../../books/core/days/periods.ts';
import { QuickCreate } from '../../../forms/quick-create.ts';
import { Lookups } from '../../../forms/lookups.ts';
import { MoneyLeft } from '../../../forms/money-left.ts';
import { dueFrom, dueIn, ownDay } from '../changes.ts';
import { OpenDocument } from '../open-document.ts';
import { EarlierInvoice } from './earlier-invoice.ts';

/** Figures with a sign behind them, or more of them than terms have. */
const begunDay = /^\d+[\s./-]|^\d{4}/;
/** As long as nothing follows, they are days from the document's own day on. */
const countOfDays = /^\d{1,3}$/;
/** Before them, as the value of their choice: other terms have a number. */
const inDays = 'in ';

/** Who is asked something comes back to the field, too. */
const staysIn = (event: FocusEvent): boolean =>
  isStillIn(event) || !!(event.relatedTarget as Element | null)?.closest('mat-dialog-container');

/** Whom the document is for, when it was made and when it is due. */
@Component({
  selector: 'app-document-head',
  imports: [DayInput, EarlierInvoice, IconButton, MoneyLeft, Picker, TranslocoPipe],
  templateUrl: './document-head.html',
  styleUrl: './document-head.css',
  host: { '(keydown.enter)': 'goOn($event)' },
})
export class DocumentHead {
  /** The party stands: Enter leads on to the goods. */
  readonly done = output<void>();

  protected readonly open = inject(OpenDocument);
  protected readonly lookups = inject(Lookups);
  private readonly quickCreate = inject(QuickCreate);
  private readonly injector = inject(Injector);
  private readonly view = inject(ChangeDetectorRef);
  private readonly party = viewChild.required<Picker>('party');
  private readonly date = viewChild.required<DayInput>('date');
  private readonly dueDate = viewChild<DayInput>('dueDate');
  private readonly terms = viewChild<ElementRef<HTMLSelectElement>>('terms');
  private readonly paidFrom = viewChild<Picker>('paidFrom');

  protected readonly inDays = inDays;
  protected readonly ownDay = ownDay;
  protected readonly hasOwnDay = computed(() => this.open.form().dueDateFlag === ownDay && !this.typedDays().length);
  protected readonly options = invoiceDueDateOption();
  protected readonly day = computed(() => dayOf(this.open.form().createDate));
  protected readonly dueDay = computed(() => (this.open.form().dueDate ? dayOf(this.open.form().dueDate!) : null));
  protected readonly saysDueDay = computed(() => !!this.dueDay() && this.dueDay() !== this.day());
  protected readonly problem = computed(() =>
    unmended(this.open.problem(), { party: this.party(), paidFrom: this.paidFrom() }),
  );
  protected readonly parties = computed(() =>
    this.lookups.withChosen(this.lookups.partyChoices(this.open.partySide), this.open.party()),
  );

  /** Also with a name, as long as nothing was paid; where payments are not linked to documents, nobody can tell later. */
  protected readonly asksPaidFrom = computed(() => {
    const { figures, form, isStored, office, settlement, start } = this.open;
    const { party, paidFrom, paidNow } = form();
    if (!party || paidFrom) return true;
    const isTold = !isStored || !start!.party || office().linksPayments;
    return isTold && !paidNow.length && settlement().balance === figures().total;
  });
  /** From where somebody has said that it is paid. */
  private saidPaidFrom = this.open.isStored ? this.open.start!.paidFrom : null;

  /** A name that is still to be made into somebody. */
  private readonly isNew = computed(() => !!this.party().newName());
  private wasNew = false;
  protected readonly isNamed = computed(() => !!this.open.form().party || this.isNew());

  /** Goods cannot go back before they have come. */
  protected readonly keepsDay = computed(() => this.open.isLocked() && this.open.kind.movesStock === 1);
  protected readonly moneyAccounts = computed(() =>
    this.lookups.withChosen(this.lookups.cashAndBank(), this.open.office().account(this.open.form().paidFrom)),
  );

  /** Why the party stays, as the key of a text: what was received or given up for the document belongs to it. */
  protected readonly lock = computed(() => {
    const { party, paidNow } = this.open.form();
    const { kept, writtenOff } = this.open.settlement();
    if (this.open.isLocked()) return 'LOCKED_BY_RETURN';
    if (this.open.isStored && this.open.kind.returns) return 'NAME_STAYS';
    if (!party || !this.open.office().linksPayments) return null;
    if (kept.length) return 'NAME_HAS_PAYMENT';
    if (paidNow.length) return 'NAME_HAS_NEW_PAYMENT';
    return writtenOff > 0 ? 'NAME_HAS_WRITE_OFF' : null;
  });

  private isDayTakenAway = false;
  /** The day, as far as it was typed where terms are chosen. */
  private spelled = '';
  /** Days that were typed and have no terms are further choices, until the list is left: then the day itself stands there. */
  protected readonly typedDays = signal<readonly string[]>([]);

  constructor() {
    effect(() => this.followName());
  }

  private followName(): void {
    if (!this.open.kind.asks.paidFrom || this.isNew() === this.wasNew) return;
    this.wasNew = this.isNew();
    untracked(() => this.chooseParty(this.open.form().party));
  }

  focus(place: 'party' | 'date' | 'dueDate' | 'paidFrom' = 'party'): void {
    const field = { party: this.party, date: this.date, dueDate: this.dueDate, paidFrom: this.paidFrom }[place]();
    field?.focus();
  }

  /** Where a new name stands that is still to be made into something. */
  named = () => {
    // Whatever changes the form after a check takes back what that has found.
    this.followName();
    return newlyNamed({ party: this.party(), paidFrom: this.paidFrom() });
  };

  /** Enter leads on, but not past the party. */
  protected goOn(event: Event): void {
    if (event.defaultPrevented || !(event.target as HTMLElement).matches('input, select:not(:open)')) return;
    event.preventDefault();
    // A new one is asked about once the document is saved.
    if (this.open.form().party || this.party().newName() || this.open.kind.asks.paidFrom) this.done.emit();
    else {
      this.focus();
      this.party().open();
    }
  }

  /** Without a name an expense is paid at once; with one it is owed, unless somebody has said from where it is paid. */
  protected chooseParty(party: string | null): void {
    const { kind, start } = this.open;
    const usual = party || this.isNew() ? null : (start!.paidFrom ?? this.lookups.usualMoney());
    this.open.change({ party, ...(kind.asks.paidFrom && { paidFrom: this.saidPaidFrom ?? usual }) });
  }

  protected payFrom(paidFrom: string | null): void {
    this.saidPaidFrom = paidFrom;
    // All of it comes from there, and nothing from what was paid ahead.
    this.open.change({ paidFrom, ...(paidFrom && { useAdvances: false }) });
  }

  protected readonly create = async (name: string): Promise<boolean> => {
    const party = await this.quickCreate.party({ side: this.open.partySide, name });
    if (!party) return false;
    this.chooseParty(party.uniqueKeyOfAccount);
    this.done.emit();
    return true;
  };

  protected readonly createMoneyAccount = async (name: string): Promise<boolean> => {
    const account = await this.quickCreate.account({ types: moneyTypes, name });
    if (account) this.payFrom(account.uniqueKeyOfAccount);
    this.focus('paidFrom');
    return !!account;
  };

  /** Figures are as many days or, once they look like one, the day itself, as it stands on papers. */
  protected takeFigures(event: Event): void {
    const { detail: text } = event as CustomEvent<string>;
    const list = event.target as HTMLSelectElement;
    if (countOfDays.test(text)) {
      if ([...list.options].some((option) => option.text.split(' ').includes(text))) return;
      this.typedDays.update((counts) => [...counts, text]);
      // It is looked for at once.
      this.view.detectChanges();
    } else if (begunDay.test(text) && !choiceFor(list, text)) {
      event.preventDefault();
      this.spelled = text;
      if (!this.hasOwnDay()) this.setTerms(ownDay);
    }
  }

  /** Whoever looks for terms by their letters is asked for the day when all of them are typed. */
  protected choose(terms: string, isByHand: boolean): void {
    if (terms.startsWith(inDays)) this.open.change(dueIn(this.day(), Number(terms.slice(inDays.length))));
    else if (+terms !== ownDay || isByHand) this.setTerms(+terms);
  }

  protected leaveTerms(event: FocusEvent): void {
    if (staysIn(event)) return;
    this.askForDay(+(event.currentTarget as HTMLSelectElement).value);
    this.typedDays.set([]);
  }

  /** Once nothing more is spelled. */
  protected askForDay(dueDateFlag: number): void {
    if (dueDateFlag === ownDay && !this.hasOwnDay()) this.setTerms(dueDateFlag);
  }

  protected setTerms(dueDateFlag: number): void {
    this.isDayTakenAway = false;
    if (dueDateFlag === ownDay) this.typedDays.set([]);
    this.open.change({
      dueDateFlag,
      ...dueFrom(this.day(), dueDateFlag),
      ...(dueDateFlag === ownDay && { dueDate: null }),
    });
    if (dueDateFlag === ownDay) afterNextRender(() => this.beginDay(), { injector: this.injector });
  }

  /** The keys go on in the list that comes back. */
  protected forgetDue(event: Event): void {
    if ((event.target as HTMLInputElement).value || (event as KeyboardEvent).repeat) return;
    event.preventDefault();
    this.setTerms(0);
    afterNextRender(() => this.terms()?.nativeElement.focus(), { injector: this.injector });
  }

  private beginDay(): void {
    if (this.spelled) this.dueDate()!.typeOn(this.spelled);
    else this.focus('dueDate');
    this.spelled = '';
  }

  protected setDueDay(day: Day | null): void {
    this.isDayTakenAway = !day;
    this.open.change({ dueDate: day ? stampOf(day) : null });
  }

  /** Whoever takes the day away wants none, unless another one is chosen in its calendar. */
  protected leaveDueDay(event: FocusEvent): void {
    const isChoosing = !!(event.relatedTarget as Element | null)?.closest('app-calendar');
    if (this.isDayTakenAway && !isChoosing && !staysIn(event)) this.setTerms(0);
  }
}
