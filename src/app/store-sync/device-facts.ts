import type { DeviceFacts } from '../../../protocol/shell.ts';
import { LocalCache, SessionCache } from '../core/caches.ts';
import { readJson } from '../core/json-text.ts';

const key = 'QWB_BROWSER_UUID';
const year = 365 * 24 * 60 * 60;

/** The name that the server has given this device. It lies in three places, in case one is cleared. */
export function deviceUuid(): string {
  const cookies = new Map(document.cookie.split('; ').map((text) => text.split(/=(.*)/s) as [string, string]));
  return LocalCache.getLocalCache(key) ?? SessionCache.getCache(key) ?? decodeURIComponent(cookies.get(key) ?? '');
}

export function keepDeviceUuid(uuid: string): void {
  LocalCache.setLocalCache(key, uuid);
  SessionCache.setCache(key, uuid);
  document.cookie = `${key}=${encodeURIComponent(uuid)};max-age=${year};path=/`;
}

/** What the desktop shell has found out; nothing in a browser build. */
const shellFacts = () => readJson<Partial<DeviceFacts>>(LocalCache.getLocalCache('osDetails')) ?? {};

const timeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone;

/** The first that fits counts: many browsers also name those that they descend from. */
const browsers = [/Opera|Opr/, /Edg/, /Chrome/, /Safari/, /Firefox/];
const browserOf = (agent: string) => {
  const name = browsers.map((browser) => browser.exec(agent)?.[0]).find(Boolean) ?? 'unknown';
  return { Opr: 'Opera', Edg: 'Edge' }[name] ?? name;
};

/** How sign-ins and token checks describe this device. */
export function describeDevice(version: string) {
  const { hostname = '', manufacturer = '', type = '', version: systemVersion = '' } = shellFacts();
  return {
    DeviceUUIDInfo: {
      device_nameby_user: hostname,
      uuid: deviceUuid(),
      os_version: systemVersion,
      operating_system: navigator.platform,
      browser: browserOf(navigator.userAgent),
      language: '',
      time_zone: timeZone(),
      desktopAppVersion: version,
      os_type: type,
      hostname,
      manufacturer,
    },
  };
}

export function deviceHeaders(buildType: 'DESKTOP' | 'WEB'): Record<string, string> {
  const id = shellFacts().device_Id || LocalCache.getLocalCache('QWB_BROWSER_FINGERPRINT') || '';
  return {
    'Device-Id': id,
    fingerPrint: id,
    'Device-Type': buildType === 'DESKTOP' ? '5' : '3',
    'Device-Model': '',
    'Device-Brand': '',
    'Time-Zone': timeZone(),
  };
}
