import type { DeviceFacts } from '../../protocol/shell.ts';
import { dayText } from '../core/days/date-text.ts';
import { dayOfMoment } from '../core/days/days.ts';

const timeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone;

/** A program on the desktop. */
const deviceType = '5';

/** The time of this device, as servers want to hear it. */
export function activeNow(now = new Date()): string {
  const two = (count: number) => String(count).padStart(2, '0');
  const time = `${two(now.getHours() % 12 || 12)}:${two(now.getMinutes())} ${now.getHours() < 12 ? 'AM' : 'PM'}`;
  return `${dayText(dayOfMoment(now.getTime()), 'DD-MM-YYYY')} ${time}`;
}

/** The first that fits counts: many browsers also name those that they descend from. */
const browsers = [/Opera|Opr/, /Edg/, /Chrome/, /Safari/, /Firefox/];
const browserOf = (agent: string) => {
  const name = browsers.map((browser) => browser.exec(agent)?.[0]).find(Boolean) ?? 'unknown';
  return { Opr: 'Opera', Edg: 'Edge' }[name] ?? name;
};

/** What sign-ins and token checks tell of this device. */
export interface Device {
  facts: DeviceFacts;
  /** The name that the server has given it. */
  uuid: string;
  /** How the window's browser names itself. */
  agent: string;
  version: string;
}

export function describeDevice({ facts, uuid, agent, version }: Device) {
  const { hostname, manufacturer, type } = facts;
  return {
    DeviceUUIDInfo: {
      device_nameby_user: hostname,
      uuid,
      os_version: facts.version,
      operating_system: type,
      browser: browserOf(agent),
      language: '',
      time_zone: timeZone(),
      desktopAppVersion: version,
      os_type: type,
      hostname,
      manufacturer,
      device_type: deviceType,
    },
  };
}

export const deviceHeaders = ({ facts }: Device): Record<string, string> => ({
  'Device-Id': facts.device_Id,
  fingerPrint: facts.device_Id,
  'Device-Type': deviceType,
  'Device-Model': '',
  'Device-Brand': '',
  'Time-Zone': timeZone(),
});
