import { Component, inject, signal } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { TranslocoService } from '@jsverse/transloco';
import type { Day } from '../../books/core/days/days.ts';
import { AmountInput } from '../../src/app/core/look/amount-input.ts';
import type { Choice } from '../../books/core/tables/choices.ts';
import { DayInput } from '../../src/app/core/look/day-input.ts';
import { DialogFrame } from '../../src/app/core/look/dialog-frame.ts';
import { FeedbackComponent } from '../../src/app/core/look/feedback.ts';
import { Icon } from '../../src/app/core/look/icon.ts';
import { LoadingBtn } from '../../src/app/core/look/loading-btn.ts';
import { overlay } from '../../src/app/core/look/overlay.ts';
import { Picker } from '../../src/app/core/look/picker.ts';
import { Toasts } from '../../src/app/core/look/toasts.ts';
import { Dialogs } from '../../src/app/core/services/dialogs.ts';
import { FEEDBACK_POST, type FeedbackPost } from '../../src/app/core/services/feedback-post.ts';
import { provideTexts } from '../../src/app/core/services/language.ts';
import { Notices } from '../../src/app/core/services/notices.ts';

const towns = ['Bristol', 'Gothenburg', 'Pune', 'Łódź', 'São Paulo'];
const customers: Choice[] = ['Lindqvist Interiors', 'Harbour Cafe', 'Café Lumière', 'की दुकान']
  .map((name, place) => ({ key: `c${place}`, name, note: towns[place], figure: `${place * 120}.00` }))
  .concat(
    Array.from({ length: 5000 }, (_, place) => ({
      key: `n${place}`,
      name: `Customer ${place}`,
      note: towns[place % 5],
      figure: '',
    })),
  );

@Component({
  selector: 'app-new-customer',
  imports: [AmountInput, DialogFrame],
  template: `
    <form (submit)="$event.preventDefault()">
      <app-dialog heading="New customer">
        <label class="field"><span>Name</span><input class="input" value="Bergstrom Studio" /></label>
        <div class="two">
          <label class="field"><span>E-mail</span><input class="input" placeholder="For sending invoices" /></label>
          <label class="field"><span>Opening balance</span><app-amount-input [value]="250" /></label>
        </div>
        <ng-container foot>
          <span class="note grow">Added to this invoice when saved</span>
          <button type="button" class="btn">Cancel <kbd>Esc</kbd></button>
          <button type="submit" class="btn main">Save customer <kbd>Enter</kbd></button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    .two {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: 12px;
    }
    .field {
      margin-bottom: 12px;
    }
  `,
})
class NewCustomer {}

@Component({
  selector: 'app-root',
  imports: [AmountInput, DayInput, Icon, LoadingBtn, Picker, Toasts],
  templateUrl: './workbench.html',
  styles: `
    main {
      max-width: 1150px;
      padding: 24px 32px;
    }
    .head {
      display: grid;
      grid-template-columns: 2fr 1fr 1fr 1fr;
      gap: 12px;
      padding: 16px;
    }
    .row {
      margin: 16px 0;
      flex-wrap: wrap;
    }
  `,
})
class Workbench {
  protected readonly dialogs = inject(Dialogs);
  protected readonly notices = inject(Notices);
  protected readonly customers = customers;
  protected readonly customer = signal<string | null>('c0');
  protected readonly day = signal<Day | null>('2026-04-18');
  protected readonly rate = signal<number | null>(1250.5);
  protected readonly isBusy = signal(false);
  private saves = 0;
  protected readonly said = signal('');
  protected readonly rows = [
    ['18 Apr 2026', 'INV-1042', 'Harbour Cafe', 'bad', 'Overdue', '1,250.00'],
    ['17 Apr 2026', 'INV-1041', 'Lindqvist Interiors', 'good', 'Paid', '8,415.50'],
    ['17 Apr 2026', 'INV-1040', 'Green Lane School', 'warn', 'Partly paid', '640.00'],
    ['16 Apr 2026', 'SRTN-12', 'Harbour Cafe', 'info', 'Return', '95.00'],
    ['15 Apr 2026', 'INV-1038', 'Okafor & Daughters', '', 'Unpaid', '2,310.00'],
  ];

  constructor() {
    const language = new URLSearchParams(location.search).get('language');
    if (language) inject(TranslocoService).setActiveLang(language);
    overlay();
  }

  protected readonly create = (name: string): boolean => {
    this.said.set(`create ${name}`);
    return true;
  };

  protected async ask(): Promise<void> {
    const agrees = await this.dialogs.confirm({
      text: ['These invoices will be deleted:', { list: ['INV-1042 <b>Harbour</b> Cafe', 'INV-1041'] }],
      confirmButtonText: 'Delete',
      danger: true,
    });
    this.said.set(`answered ${agrees}`);
  }

  protected save(): void {
    this.isBusy.set(true);
    this.said.set(`saved ${++this.saves} time`);
  }

  protected openDialog(): void {
    this.dialogs.open(NewCustomer);
  }

  protected async giveFeedback(): Promise<void> {
    const answer = await this.dialogs.open(FeedbackComponent).result;
    this.said.set(JSON.stringify(answer));
  }

  protected openDrawer(): void {
    this.dialogs.openDrawer(NewCustomer);
  }

  protected wait(): void {
    overlay('Preparing PDF document. Please wait...');
    setTimeout(() => overlay(), 1500);
  }
}

/** Knows a user with capitals in the address; the first message is lost on the way. */
const feedbackDesk: FeedbackPost = {
  user: () => ({ email: 'Office@MapleRow.example', orgId: 7 }),
  post: async (path, body) => {
    feedbackDesk.post = async () => ({ status: 200 });
    console.log(path, JSON.stringify(body));
    return { status: 0 };
  },
};

bootstrapApplication(Workbench, {
  providers: [provideTexts(), { provide: FEEDBACK_POST, useValue: feedbackDesk }],
}).catch((error) => console.error(error));
