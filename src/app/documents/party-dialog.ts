import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { MatMenuModule } from '@angular/material/menu';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { customer, supplier } from '../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import { choiceFinder } from '../../../books/core/tables/choices.ts';
import { credit, debit, type Side } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { Icon } from '../core/look/icon.ts';
import { SearchField } from '../core/look/search-field.ts';
import { byName, Lookups } from '../forms/lookups.ts';
import { QuickCreate } from '../forms/quick-create.ts';

const rowHeight = 54;

/** One customer (the side debit) or supplier out of all, with what tells people of one name apart. */
@Component({
  selector: 'app-party-dialog',
  imports: [DialogFrame, Icon, MatMenuModule, ScrollingModule, SearchField, TranslocoPipe],
  template: `
    <app-dialog [heading]="(side === debit ? 'WHO_BRINGS_BACK' : 'WHO_GETS_BACK') | transloco">
      <div class="row">
        <app-search-field
          class="grow"
          [label]="'SEARCH_NAME' | transloco"
          (typed)="term.set($event)"
          (keydown.enter)="take(found()[0])"
        />
        <button type="button" class="btn" [matMenuTriggerFor]="menu">
          <app-icon name="add" /> {{ 'CREATE_NEW' | transloco }}
        </button>
        <mat-menu #menu xPosition="before">
          <button mat-menu-item (click)="create(debit)">{{ 'CUSTOMER' | transloco }}</button>
          <button mat-menu-item (click)="create(credit)">{{ 'SUPPLIER' | transloco }}</button>
        </mat-menu>
      </div>
      <cdk-virtual-scroll-viewport [itemSize]="rowHeight" [style.height.px]="found().length * rowHeight">
        <button *cdkVirtualFor="let party of found()" type="button" (click)="take(party)">
          <strong class="cut">{{ party.name }}</strong>
          @if (party.note; as details) {
            <span class="cut" [title]="details">{{ details }}</span>
          }
        </button>
      </cdk-virtual-scroll-viewport>
      @if (!found().length) {
        <p class="soft">{{ (side === debit ? 'NO_CLIENT_FOUND' : 'NO_SUPPLIER_FOUND') | transloco }}</p>
      }
      <ng-container foot>
        <button type="button" class="btn" (click)="dialog.close()">{{ 'CLOSE' | transloco }} <kbd>Esc</kbd></button>
      </ng-container>
    </app-dialog>
  `,
  styles: `
    cdk-virtual-scroll-viewport {
      max-height: 55vh;
      margin: var(--s3) -8px 0;
    }
    cdk-virtual-scroll-viewport button {
      display: grid;
      align-content: center;
      width: 100%;
      height: 54px;
      padding: 0 8px;
      border: 0;
      border-bottom: 1px solid var(--line);
      background: none;
      color: var(--ink-soft);
      font: inherit;
      font-size: var(--text-s);
      text-align: left;
      cursor: pointer;
    }
    cdk-virtual-scroll-viewport button:is(:hover, :focus-visible) {
      background: var(--well);
      outline: none;
    }
    strong {
      color: var(--ink);
      font: 600 var(--text) / 20px var(--font);
    }
  `,
})
export class PartyDialog {
  protected readonly side = inject<{ side: Side }>(MAT_DIALOG_DATA).side;
  protected readonly dialog = inject<MatDialogRef<unknown, string>>(MatDialogRef);
  private readonly books = inject(Books);
  private readonly lookups = inject(Lookups);
  private readonly quickCreate = inject(QuickCreate);
  private readonly texts = inject(TranslocoService);
  protected readonly debit = debit;
  protected readonly credit = credit;
  protected readonly rowHeight = rowHeight;

  protected readonly term = signal('');
  private readonly finder = computed(() => {
    const accounts = this.books.rows('account') as readonly unknown[] as readonly Account[];
    const type = this.side === debit ? customer : supplier;
    const parties = accounts
      .filter((account) => account.accountType === type && !account.enable)
      .map((account) => ({
        key: account.uniqueKeyOfAccount,
        name: this.lookups.nameOf(account),
        note: this.detailsOf(account.clientEntity),
      }));
    return choiceFinder(byName(parties));
  });
  protected readonly found = computed(() => this.finder()(this.term(), Infinity).found);

  private detailsOf(client: Account['clientEntity']): string {
    const say = (key: string, text: unknown) => text && `${this.texts.translate(key)}: ${text}`;
    const { number, email, address, shippingAddress } = client ?? {};
    return [number, email, say('BILL_TO_LABEL', address), say('SHIP_TO_LABEL', shippingAddress)]
      .filter((text) => text)
      .join(' · ');
  }

  protected take(party: { key: string } | undefined): void {
    if (party) this.dialog.close(party.key);
  }

  protected async create(side: Side): Promise<void> {
    await this.quickCreate.party({ side, name: this.term().trim() });
  }
}
