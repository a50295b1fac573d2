import { Component, computed, inject, input, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { RouterLink, RouterLinkActive } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { dayOfMoment } from '../../../books/core/days/days.ts';
import { paths, status, type Answer, type DeviceListEntry, type DeviceListReply } from '../../../protocol/wire.ts';
import { Server } from '../core/books/server.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { MoreMenu, type Way } from '../core/look/more-menu.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { writtenDay } from '../core/services/written-day.ts';
import { NotYet } from '../lists/not-yet.ts';
import { EditDeviceNameComponent } from './edit-device-name.ts';
import { RemoveDeviceComponent } from './remove-device.ts';

type Column = keyof DevicesListComponent['cells'] | 'STATUS';
interface Tab {
  titleKey: string;
  type: DeviceListEntry['device_type'];
  columns: readonly Column[];
}

/** By the number in the address. */
const tabs: Readonly<Record<string, Tab>> = {
  1: {
    titleKey: 'ANDROID',
    type: 2,
    columns: [
      ...(['SR_NO', 'DEVICE_NAME', 'MODEL_NO', 'LAST_ACTIVE', 'ANDROID_VERSION', 'APP_VERSION'] as const),
      ...(['STATUS', 'DEVICE_BRAND'] as const),
    ],
  },
  2: {
    titleKey: 'WEB',
    type: 6,
    columns: ['SR_NO', 'DEVICE_NAME', 'LAST_ACTIVE', 'STATUS', 'BROWSER', 'OPERATING_SYSTEM'],
  },
  3: {
    titleKey: 'DESKTOP',
    type: 5,
    columns: ['SR_NO', 'DEVICE_NAME', 'LAST_ACTIVE', 'STATUS', 'OS_VERSION'],
  },
};

const refusals: Partial<Record<number, string>> = {
  0: 'NO_INTERNET',
  [status.deviceNameStays]: 'DEVICE_NAME_NOT_UPDATED',
  [status.deviceStays]: 'UNABLE_TO_MARK_DEVICE',
};

/** The devices that have signed in to the account. Each can be given a name, and others can be given up. */
@Component({
  selector: 'app-devices-list',
  imports: [Icon, LoadingBtn, MoreMenu, NotYet, RouterLink, RouterLinkActive, TranslocoPipe],
  template: `
    <header class="page-head">
      <h1>
        {{ 'DEVICES' | transloco }} <span class="tag">{{ 'BETA' | transloco }}</span>
      </h1>
      <button type="button" class="btn" [loadingBtn]="isBusy()" (click)="fetchData()">
        <app-icon name="restart_alt" /> {{ 'REFRESH' | transloco }}
      </button>
    </header>
    <nav class="tabs">
      @for (tab of tabs(); track tab.address) {
        <a [routerLink]="tab.address" routerLinkActive="on" ariaCurrentWhenActive="page">
          {{ tab.titleKey | transloco }}
          @if (tab.count) {
            <span class="soft">{{ tab.count }}</span>
          }
        </a>
      }
    </nav>
    @if (shown(); as tab) {
      <div class="sheet">
        @if (!reply()) {
          <app-not-yet [asked]="asked" />
        } @else {
          <table class="table">
            <thead>
              <tr>
                @for (column of tab.columns; track column) {
                  <th>{{ column | transloco }}</th>
                }
                <th>{{ 'ACTION' | transloco }}</th>
              </tr>
            </thead>
            <tbody>
              @for (device of tab.devices; track device.uuid) {
                <tr>
                  @for (column of tab.columns; track column) {
                    <td>
                      @if (column !== 'STATUS') {
                        {{ cells[column](device) }}
                      } @else {
                        @if (isCurrent(device)) {
                          <span class="tag good"><app-icon name="check" />{{ 'CURRENT_DEVICE' | transloco }}</span>
                        }
                        @if (isDisowned(device)) {
                          <span class="tag bad">{{ 'UNRECOGNIZED_DEVICE' | transloco }}</span>
                        } @else if (!isCurrent(device)) {
                          –
                        }
                      }
                    </td>
                  }
                  <td><app-more-menu [ways]="waysFor(device)" (chosen)="$event.run()" /></td>
                </tr>
              } @empty {
                <tr>
                  <td class="soft" [colSpan]="tab.columns.length + 1">{{ 'NO_RECORD_FOUND' | transloco }}</td>
                </tr>
              }
            </tbody>
          </table>
        }
      </div>
    }
  `,
  styles: `
    h1 .tag {
      vertical-align: middle;
    }
    :is(th, td):last-child:not(.soft) {
      text-align: right;
    }
    .sheet {
      margin-top: var(--s4);
      overflow-x: auto;
    }
  `,
})
export class DevicesListComponent {
  /** Which tab is shown; none without a number. */
  readonly deviceStatus = input('');

  private readonly dialogs = inject(Dialogs);
  private readonly dayText = writtenDay();
  private readonly notices = inject(Notices);
  private readonly server = inject(Server);
  private readonly texts = inject(TranslocoService);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });

  protected readonly reply = signal<Partial<DeviceListReply> | null>(null);
  protected readonly isBusy = signal(false);
  protected readonly asked = {
    hasFailed: signal(false),
    isOpen: this.isBusy,
    tryAgain: () => void this.fetchData(),
  };
  protected readonly tabs = computed(() =>
    Object.entries(tabs).map(([number, { titleKey, type }]) => ({
      address: `/device-management/${number}`,
      titleKey,
      count: this.devicesOf(type).length,
    })),
  );
  protected readonly shown = computed(() => {
    const tab = tabs[this.deviceStatus()];
    return tab && { ...tab, devices: this.devicesOf(tab.type) };
  });

  protected readonly cells = {
    SR_NO: (device: DeviceListEntry) => String(this.devicesOf(device.device_type).indexOf(device) + 1),
    DEVICE_NAME: (device: DeviceListEntry) => this.nameOf(device),
    MODEL_NO: (device: DeviceListEntry) => device.device_model || '–',
    LAST_ACTIVE: (device: DeviceListEntry) =>
      this.isCurrent(device) && device.device_type !== tabs[1].type
        ? this.texts.translate<string>('ONLINE', {}, this.language())
        : this.lastHere(device),
    ANDROID_VERSION: (device: DeviceListEntry) => device.os_version || '–',
    APP_VERSION: (device: DeviceListEntry) => device.app_version || '–',
    DEVICE_BRAND: (device: DeviceListEntry) => device.device_brand,
    BROWSER: (device: DeviceListEntry) => device.browser,
    OPERATING_SYSTEM: (device: DeviceListEntry) => device.operating_system,
    OS_VERSION: (device: DeviceListEntry) => device.os_version,
  };

  constructor() {
    void this.fetchData();
  }

  protected isCurrent = ({ uuid }: DeviceListEntry) => uuid === this.reply()?.currentUuid;
  protected isDisowned = ({ uuid }: DeviceListEntry) => !!this.reply()?.notMyDeviceList?.includes(uuid);

  protected waysFor = (device: DeviceListEntry): Way[] => [
    { titleKey: 'EDIT_DEVICE_NAME', icon: 'edit', run: () => void this.editDeviceName(device) },
    { titleKey: 'REMOVE_DEVICE', icon: 'delete', run: () => void this.markNotMyDevice(device) },
  ];

  protected async fetchData(): Promise<void> {
    const isThere = this.take(await this.ask('GET', paths.devices));
    this.asked.hasFailed.set(!isThere);
  }

  private async editDeviceName(device: DeviceListEntry): Promise<void> {
    const { result } = this.dialogs.open<string>(EditDeviceNameComponent, this.nameOf(device), { width: '440px' });
    const name = await result;
    if (name) this.tell(await this.ask('POST', paths.nameDevice, { uuid: device.uuid, name }));
  }

  private async markNotMyDevice(device: DeviceListEntry): Promise<void> {
    if (this.isCurrent(device)) return this.notices.error('CANNOT_MARK_OWN_DEVICE', true);
    const reason = await this.dialogs.open<string>(RemoveDeviceComponent, undefined, { width: '440px' }).result;
    if (!reason) return;
    const isSure = await this.dialogs.confirm({
      title: this.nameOf(device),
      text: this.texts.translate('REMOVE_DEVICE_ALERT'),
      confirmButtonText: this.texts.translate('REMOVE_DEVICE'),
      danger: true,
    });
    if (isSure) this.tell(await this.ask('POST', paths.disownDevice, { uuid: device.uuid, reason }));
  }

  private async ask(method: string, path: string, body?: object): Promise<Answer<DeviceListReply>> {
    this.isBusy.set(true);
    const answer = await this.server.request<DeviceListReply>(method, path, { body, isOwn: true });
    this.isBusy.set(false);
    return answer;
  }

  /** Every answer holds the devices as they are by now; whether it did. */
  private take(answer: Answer<DeviceListReply>): boolean {
    const isDone = answer.status === status.done;
    if (isDone) this.reply.set(answer);
    return isDone;
  }

  private tell(answer: Answer<DeviceListReply>): void {
    if (this.take(answer)) this.notices.success('SUCCESS', true);
    else this.notices.error(refusals[answer.status] ?? 'SOMETHING_WENT_WRONG', true);
  }

  /** This browser stands before the others. */
  private devicesOf(type: number): readonly DeviceListEntry[] {
    const devices = (this.reply()?.deviceList ?? []).filter((device) => device.device_type === type);
    if (type !== tabs[2].type) return devices;
    return devices.sort((a, b) => Number(this.isCurrent(b)) - Number(this.isCurrent(a)));
  }

  /** Of devices with the same name the time tells which is which. */
  private lastHere(device: DeviceListEntry): string {
    const day = this.dayText(dayOfMoment(device.lastActive));
    const namesakes = this.devicesOf(device.device_type).filter((other) => this.nameOf(other) === this.nameOf(device));
    if (namesakes.length === 1) return day;
    return `${day}, ${new Date(device.lastActive).toLocaleTimeString(this.language(), { timeStyle: 'short' })}`;
  }

  private nameOf({ customDeviceNameByClient, device_type, ...device }: DeviceListEntry): string {
    if (customDeviceNameByClient) return customDeviceNameByClient;
    if (device_type === tabs[2].type) return 'Web';
    return device_type === tabs[1].type ? device.device_market_name : device.device_nameby_user;
  }
}
