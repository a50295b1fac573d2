import { afterNextRender, Component, computed, ElementRef, inject, Injector, signal, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { Picker } from '../../core/look/picker.ts';
import { Notices } from '../../core/services/notices.ts';
import { Lookups } from '../../forms/lookups.ts';
import { QuickCreate } from '../../forms/quick-create.ts';
import { OpenDocument } from '../editor/open-document.ts';
import { TillSale } from './till-sale.ts';
import { walkInCustomer } from './begun-sale.ts';

/** Whoever buys: mostly somebody without a name. One tap, or F4, finds or makes the others. */
@Component({
  selector: 'app-till-customer',
  imports: [Icon, Picker, TranslocoPipe],
  template: `
    @if (isChoosing()) {
      <app-picker
        creatable
        [label]="'CUSTOMER' | transloco"
        [choices]="choices()"
        [value]="buyer()"
        (valueChange)="choose($event)"
        [create]="create"
        (picked)="leave()"
        (touch)="leave()"
        (keydown.enter)="$event.defaultPrevented || leave()"
      />
    } @else {
      @let lock = sale.partyLock();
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
  protected readonly sale = inject(TillSale);
  private readonly lookups = inject(Lookups);
  private readonly quickCreate = inject(QuickCreate);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly notices = inject(Notices);
  private readonly picker = viewChild(Picker);

  protected readonly isChoosing = signal(false);
  /** Whoever is looked for while the sale is being stored buys next, also where that fails meanwhile. */
  private readonly isForNext = signal(false);
  private readonly walkIn = computed(() =>
    this.open.office().account(this.open.office().systemAccount(walkInCustomer)),
  );
  protected readonly buyer = computed(() => (this.isForNext() ? this.sale.nextBuyer() : this.open.form().party));
  private readonly shown = computed(() =>
    this.open.office().account((this.sale.isStoring() && this.sale.nextBuyer()) || this.open.form().party),
  );
  protected readonly name = computed(() => this.lookups.nameOf(this.shown()));
  protected readonly choices = computed(() => {
    const walkIn = this.walkIn();
    const known = this.lookups.withChosen(this.lookups.partyChoices(this.open.side), this.shown());
    if (!walkIn) return known;
    const key = walkIn.uniqueKeyOfAccount;
    return [{ key, name: this.lookups.nameOf(walkIn) }, ...known.filter((choice) => choice.key !== key)];
  });

  /** What is typed of a name; nothing while nobody is looked for. */
  typed(): string | undefined {
    if (!this.isChoosing()) return undefined;
    return this.picker()?.isTypedIn() ? this.host.querySelector('input')!.value : '';
  }

  /** With what was typed of the name before. */
  begin(name = ''): void {
    const lock = this.sale.partyLock();
    if (lock) return this.notices.info(lock, true);
    this.isForNext.set(this.sale.isStoring());
    this.isChoosing.set(true);
    const write = () => {
      this.picker()?.focus();
      if (name) document.execCommand('insertText', false, name);
      // A tap has no other way to the names.
      else this.picker()?.open();
    };
    afterNextRender(write, { injector: this.injector });
  }

  /** An emptied field means somebody without a name. */
  protected choose(party: string | null): void {
    const buyer = party ?? this.walkIn()?.uniqueKeyOfAccount ?? null;
    if (this.isForNext()) this.sale.nextBuyer.set(buyer);
    else this.sale.change({ party: buyer });
  }

  protected readonly create = async (name: string): Promise<boolean> => {
    const making = this.quickCreate.party({ side: this.open.side, name });
    this.sale.whenMade = making.catch(() => null);
    const made = await making;
    if (!made) return false;
    this.choose(made.uniqueKeyOfAccount);
    this.leave();
    return true;
  };

  protected leave(): void {
    this.isChoosing.set(false);
  }
}
