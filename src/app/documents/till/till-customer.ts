import { afterNextRender, Component, computed, inject, Injector, signal, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { Picker } from '../../core/look/picker.ts';
import { Notices } from '../../core/services/notices.ts';
import { Lookups } from '../../forms/lookups.ts';
import { QuickCreate } from '../../forms/quick-create.ts';
import { OpenDocument } from '../editor/open-document.ts';
import { walkInCustomer } from './begun-sale.ts';
import { SalePayment } from './sale-payment.ts';

/** The customer of a sale, mostly one without a name. A tap or F4 opens the list. */
@Component({
  selector: 'app-till-customer',
  imports: [Icon, Picker, TranslocoPipe],
  template: `
    @if (isChoosing()) {
      <app-picker
        creatable
        [label]="'CUSTOMER' | transloco"
        [choices]="choices()"
        [value]="open.form().party"
        (valueChange)="choose($event)"
        [create]="create"
        (picked)="leave()"
        (touch)="leave()"
        (keydown.enter)="$event.defaultPrevented || leave()"
      />
    } @else {
      @let lock = payment.partyLock();
      <button
        type="button"
        class="btn"
        [attr.aria-disabled]="!!lock || null"
        [title]="lock ? (lock | transloco) : ''"
        (click)="begin()"
      >
        <app-icon name="person" />
        <span class="cut grow">{{ name() }}</span>
        <kbd>F4</kbd>
      </button>
    }
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
    .btn {
      width: 100%;
      font-weight: 400;
      text-align: left;
    }
    /* Where there is little room the name says more. */
    @media (max-width: 1200px) {
      kbd {
        display: none;
      }
    }
  `,
})
export class TillCustomer {
  protected readonly open = inject(OpenDocument);
  protected readonly payment = inject(SalePayment);
  private readonly lookups = inject(Lookups);
  private readonly quickCreate = inject(QuickCreate);
  private readonly injector = inject(Injector);
  private readonly notices = inject(Notices);
  private readonly picker = viewChild(Picker);

  protected readonly isChoosing = signal(false);
  private readonly walkIn = computed(() =>
    this.open.office().account(this.open.office().systemAccount(walkInCustomer)),
  );
  protected readonly name = computed(() => this.lookups.nameOf(this.open.party()));
  protected readonly choices = computed(() => {
    const walkIn = this.walkIn();
    const known = this.lookups.withChosen(this.lookups.partyChoices(this.open.side), this.open.party());
    if (!walkIn) return known;
    const key = walkIn.uniqueKeyOfAccount;
    return [{ key, name: this.lookups.nameOf(walkIn) }, ...known.filter((choice) => choice.key !== key)];
  });

  begin(): void {
    const lock = this.payment.partyLock();
    if (lock) return this.notices.info(lock, true);
    this.isChoosing.set(true);
    const open = () => {
      this.picker()?.focus();
      // A tap has no other way to open the list.
      this.picker()?.open();
    };
    afterNextRender(open, { injector: this.injector });
  }

  /** An emptied field stands for the walk-in customer. */
  protected choose(party: string | null): void {
    this.open.change({ party: party ?? this.walkIn()?.uniqueKeyOfAccount ?? null });
  }

  protected readonly create = async (name: string): Promise<boolean> => {
    const made = await this.quickCreate.party({ side: this.open.side, name });
    if (!made) return false;
    this.choose(made.uniqueKeyOfAccount);
    this.leave();
    return true;
  };

  protected leave(): void {
    this.isChoosing.set(false);
  }
}
