import { NgComponentOutlet } from '@angular/common';
import {
  afterNextRender,
  Component,
  computed,
  type ElementRef,
  inject,
  Injector,
  signal,
  type Type,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { PressedBy } from '../../core/look/pressed-by.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { DISPLAY_SETTINGS } from '../../core/services/display-settings.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { FormProblem } from '../entry/form-problem.ts';
import { CompanyStep } from './company-step.ts';
import { CountryStep } from './country-step.ts';
import { ExpensesStep } from './expenses-step.ts';
import { FirstSteps } from './first-steps.ts';
import { LookStep } from './look-step.ts';
import { MoneyStep } from './money-step.ts';
import { TaxesStep } from './taxes-step.ts';

const steps: readonly { component: Type<unknown>; titleKey: string; whyKey: string; canBeLast?: true }[] = [
  { component: CompanyStep, titleKey: 'COMPANY_STEP', whyKey: 'COMPANY_STEP_WHY' },
  { component: CountryStep, titleKey: 'COUNTRY_STEP', whyKey: 'COUNTRY_STEP_WHY' },
  { component: MoneyStep, titleKey: 'MONEY_STEP', whyKey: 'MONEY_STEP_WHY' },
  { component: TaxesStep, titleKey: 'TAXES_STEP', whyKey: 'TAXES_STEP_WHY', canBeLast: true },
  { component: ExpensesStep, titleKey: 'EXPENSES_STEP', whyKey: 'EXPENSES_STEP_WHY' },
  { component: LookStep, titleKey: 'LOOK_STEP', whyKey: 'LOOK_STEP_WHY' },
];

/** The first steps of a new organisation: two minutes until its books open. */
@Component({
  selector: 'app-onboarding',
  imports: [FormProblem, Icon, LoadingBtn, NgComponentOutlet, PressedBy, TranslocoPipe],
  // Amounts and days are typed as they were just chosen to be written; there are no stored settings yet.
  providers: [FirstSteps, { provide: DISPLAY_SETTINGS, useFactory: () => inject(FirstSteps).settings }],
  host: { '(window:popstate)': 'leaveByHistory()', '(window:keydown.f5)': '$event.preventDefault()' },
  templateUrl: './onboarding.html',
  styleUrl: './onboarding.css',
})
export class OnboardingComponent {
  protected readonly first = inject(FirstSteps);
  private readonly dialogs = inject(Dialogs);
  private readonly entry = inject(AccountEntry);
  private readonly injector = inject(Injector);
  private readonly column = viewChild.required<ElementRef<HTMLElement>>('column');

  protected readonly steps = steps;
  protected readonly place = signal(0);
  protected readonly step = computed(() => steps[this.place()]);
  protected readonly isLast = computed(() => this.place() === steps.length - 1);

  constructor() {
    history.pushState(null, '');
  }

  protected async navigateToNxtPage(): Promise<void> {
    const missing = this.first.company().org_name.trim()
      ? null
      : this.entry.problem('ORGANISATION_NAME_IS_REQUIRED', 'org_name');
    this.first.problem.set(missing);
    if (missing) this.place.set(0);
    else if (this.isLast()) await this.first.submitOnboardingInfo();
    else this.goTo(this.place() + 1);
  }

  /** Enter goes on from wherever a step begins. A key that is held down goes one step. */
  protected goOnBy(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || !(event.target as Element).matches('h1, button.input')) return;
    event.preventDefault();
    if (!event.repeat && !this.first.isSaving()) void this.navigateToNxtPage();
  }

  protected goTo(place: number): void {
    this.first.problem.set(null);
    this.place.set(place);
    // First of all: a step may know better where to begin.
    afterNextRender({ write: () => this.begin() }, { injector: this.injector });
  }

  /** At the first field; where a button comes first, at the heading. */
  private begin(): void {
    const column = this.column().nativeElement;
    const first = column.querySelector<HTMLElement>('input, select, button.input, .btn:not([icon])');
    (first?.matches('.btn') ? column.querySelector('h1') : first)?.focus();
  }

  /** The browser's way back leads to the step before, never out of the books that are being made. */
  protected leaveByHistory(): void {
    history.pushState(null, '');
    if (this.place() && !this.dialogs.closedByStep && !this.dialogs.hasTyped()) this.goTo(this.place() - 1);
  }
}
