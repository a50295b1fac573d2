import { Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { longestStoreName, storeNameOf, storeNameProblem } from '../../../../books/core/settings/store-name.ts';
import { paths, status, type StoreReply, type StoreSwitch } from '../../../../protocol/wire.ts';
import { Books } from '../../core/books/books.ts';
import { Server } from '../../core/books/server.ts';
import { SyncDbService } from '../../core/books/sync-db.ts';
import { Icon } from '../../core/look/icon.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { typingElsewhere } from '../../core/pressed-keys.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { PlainPage } from '../frame/plain-page.ts';
import { PictureField } from '../profile/picture-field.ts';
import { Wrong } from '../../core/look/wrong.ts';

const refusals: Partial<Record<number, string>> = {
  0: 'NO_INTERNET',
  [status.storeNameTaken]: 'STORENAME_DUPLICATE_WARNING',
};

/** Where the rest of the store is settled. */
const tiles = [
  { address: '/ecom-list', icon: 'category', titleKey: 'PRODUCT_SETTINGS', textKey: 'PRODUCT_SETTINGS_TXT' },
  {
    address: '/settings/site-setting',
    icon: 'short_text',
    titleKey: 'OS_SITE_SETTINGS',
    textKey: 'OS_SITE_SETTINGS_TXT',
  },
] as const;

/** Names the online store, opens and closes it, and shows where it is. The server decides, so each change goes there first. */
@Component({
  selector: 'app-enable-store',
  imports: [Icon, LoadingBtn, PictureField, PlainPage, RouterLink, TranslocoPipe, Wrong],
  templateUrl: './enable-store.html',
  styleUrl: './enable-store.css',
})
export class EnableStoreComponent {
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly server = inject(Server);
  private readonly sync = inject(SyncDbService);
  private readonly texts = inject(TranslocoService);

  /** As the server has last told it, in the organisation's record or in an answer to this page. */
  protected readonly store = linkedSignal<StoreSwitch>(() => {
    const { storeName = '', enableDisableOnlineStoreApp = 0 } = this.books.singleton('organization') ?? {};
    return { storeName, enableDisableOnlineStoreApp };
  });
  protected readonly isOpen = computed(() => this.store().enableDisableOnlineStoreApp === 1);

  private readonly address = signal('');
  protected readonly link = computed(() => this.address() && this.address() + this.store().storeName);
  protected readonly isOnlyHere = computed(() =>
    /^https?:\/\/(localhost|127\.|0\.0\.0\.0|\[::1?\])/.test(this.address()),
  );

  protected readonly tiles = tiles;
  protected readonly longest = longestStoreName;
  protected readonly isWanted = signal(false);
  protected readonly isBusy = signal(false);
  protected readonly problem = signal<string | null>(null);

  constructor() {
    void this.sync.syncData();
    void this.ask('GET');
  }

  private async ask(method: string, body?: StoreSwitch) {
    const reply = await this.server.request<StoreReply>(method, paths.onlineStore, { body, isOwn: true });
    if (reply.storeAddress) this.address.set(reply.storeAddress);
    return reply;
  }

  /** Answers why it was not done, as the key of a text. */
  private async postEcomSetting(storeName: string, isOn: boolean): Promise<string | null> {
    this.isBusy.set(true);
    const reply = await this.ask('POST', { storeName, enableDisableOnlineStoreApp: isOn ? 1 : 0 });
    // This device hears of it like all others, and of what somebody else has done before: the store's other pages need it.
    await this.sync.syncData();
    this.isBusy.set(false);
    if (reply.status === status.done) this.store.set(reply.record!);
    return reply.status === status.done ? null : (refusals[reply.status] ?? 'SOMETHING_WENT_WRONG');
  }

  protected async submit(typed: string, field: HTMLElement): Promise<void> {
    if (this.isBusy()) return;
    const isElsewhere = typingElsewhere();
    this.problem.set(storeNameProblem(typed) ?? (await this.postEcomSetting(storeNameOf(typed), true)));
    if (!this.problem()) this.notices.success('STORENAME_UPDATED', true);
    else if (!isElsewhere()) field.focus();
  }

  /** The switch shows what is wanted, until it turns out that it cannot be so. */
  protected async enableDisableStore(box: HTMLInputElement): Promise<void> {
    const isOn = box.checked;
    if (isOn || (await this.agreesToClose())) {
      const problem = await this.postEcomSetting(this.store().storeName, isOn);
      if (problem) this.notices.error(problem, true);
      else this.notices.success(isOn ? 'STORE_ENABLED_SUCCESSFULLY' : 'STORE_DISABLED_SUCCESSFULLY', true);
    }
    box.checked = this.isOpen();
  }

  private agreesToClose(): Promise<boolean> {
    return this.dialogs.confirm({
      title: this.texts.translate('CLOSE_STORE'),
      text: this.texts.translate('STORE_DISABLE_ALERT_MSG'),
      cancelButtonText: this.texts.translate('NO'),
      confirmButtonText: this.texts.translate('YES'),
      danger: true,
    });
  }

  protected async copyToClipboard(field: HTMLInputElement): Promise<void> {
    // Where the browser does not allow it, the link only has to be copied by hand.
    field.select();
    await navigator.clipboard.writeText(field.value).then(
      () => this.notices.success('LINK_COPIED', true),
      () => this.notices.error('SOMETHING_WENT_WRONG', true),
    );
  }
}
