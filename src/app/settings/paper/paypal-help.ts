import { Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { Notices } from '../../core/services/notices.ts';

const currencies =
  'ARS AUD CAD CHF CZK DKK EUR GBP HKD HUF INR JPY MXN MYR NOK NZD PHP PLN RUB SEK SGD THB TRY TWD USD ZAR'.split(' ');

/** What people ask before they give away such a link. */
@Component({
  selector: 'app-paypal-help',
  imports: [TranslocoPipe],
  template: `
    @for (question of questions; track question.titleKey) {
      <details name="paypal">
        <summary>{{ question.titleKey | transloco }}</summary>
        <p class="soft">{{ question.textKey | transloco }}</p>
        <a target="_blank" rel="noopener" [href]="question.link" (click)="follow($event)">
          {{ question.linkKey | transloco }}
        </a>
      </details>
    }
    <details name="paypal">
      <summary>{{ 'WHICH_CURRENCIES_PAYPAL_SUPPORT' | transloco }}</summary>
      <ul class="soft">
        @for (code of currencies; track code) {
          <li>{{ code }} {{ nameOf(code) }}</li>
        }
      </ul>
    </details>
  `,
  styles: `
    details {
      padding: var(--s2) 0;
      border-top: 1px solid var(--line);
    }
    summary {
      cursor: pointer;
    }
    ul {
      columns: 2;
      margin: var(--s2) 0;
      padding: 0;
      list-style: none;
    }
  `,
})
export class PayPalHelp {
  private readonly notices = inject(Notices);
  private readonly language = toSignal(inject(TranslocoService).langChanges$, { requireSync: true });
  protected readonly currencies = currencies;
  protected readonly questions = [
    {
      titleKey: 'WHAT_IS_PAYPAL_ME',
      textKey: 'PAYPAL_TXT_ONE',
      linkKey: 'CLICK_FOR_MORE_INFO',
      link: 'https://www.paypal.com/paypalme/',
    },
    {
      titleKey: 'IS_PAYPAL_SAFE',
      textKey: 'PAYPAL_TXT_TWO',
      linkKey: 'PAYPAL_KEEP_INFO_SAFE_TXT',
      link: 'https://www.paypal.com/security',
    },
    {
      titleKey: 'HOW_IS_IT_WORKING',
      textKey: 'PAYPAL_TXT_THREE',
      linkKey: 'CLICK_FOR_MORE_INFO',
      link: 'https://www.paypal.com/paypalme/',
    },
  ];

  protected nameOf = (code: string) => new Intl.DisplayNames(this.language(), { type: 'currency' }).of(code);

  protected follow(event: Event): void {
    if (navigator.onLine) return;
    event.preventDefault();
    this.notices.warn('NO_INTERNET', true);
  }
}
