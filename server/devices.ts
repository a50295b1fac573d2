import type { FastifyRequest } from 'fastify';
import { decodeHeader, status, type DeviceListEntry, type DeviceListReply } from '../protocol/wire.ts';
import type { Transaction } from './database/database.ts';
import { dropMarks } from './marks.ts';
import type { Content, Sender } from './records.ts';
import { Refusal } from './refusal.ts';
import { fingerprint, newSecret } from './secrets.ts';
import type { Session } from './sessions.ts';

/** What a request tells of the device that it comes from. */
function factsOf(request: FastifyRequest): Record<string, string> {
  const facts = (request.body as { DeviceUUIDInfo?: Record<string, unknown> } | undefined)?.DeviceUUIDInfo ?? {};
  const texts = Object.entries(facts).filter(
    ([name, fact]) => typeof fact === 'string' && name.length + fact.length <= 250,
  );
  return Object.fromEntries(texts.slice(0, 30)) as Record<string, string>;
}

/** By which a device is known before the server has given it a name; empty when it does not say. */
function machineOf(request: FastifyRequest): string {
  const id = decodeHeader(request.headers, 'Device-Id');
  return id && fingerprint(id);
}

/**
 * Remembers the device that signs in, and answers the name by which the server knows it. One that was given up has proven
 * now that it belongs here.
 */
export async function rememberDevice(
  transaction: Transaction,
  organisation: number,
  request: FastifyRequest,
  known = '',
): Promise<string> {
  const facts = factsOf(request);
  const type = decodeHeader(request.headers, 'Device-Type').slice(0, 250);
  const description = { device_type: type, ...facts, machine: machineOf(request) };
  const uuid = known || facts['uuid'] || newSecret();
  const now = Date.now();
  await transaction.run(
    `INSERT INTO device (organisation, uuid, description, first_seen, last_seen) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (organisation, uuid) DO UPDATE SET
       description = excluded.description, last_seen = excluded.last_seen, disowned = ''`,
    ...[organisation, uuid, JSON.stringify(description), now, now],
  );
  return uuid;
}

const hour = 60 * 60_000;

/** So rarely that a device which only asks whether there is anything new has nothing written. */
export const isSeenLately = ({ lastSeen }: Session): boolean => Math.abs(Date.now() - lastSeen) < hour;

/** Notes that a device is here, and the mark that it shows. */
export async function noteSeen(transaction: Transaction, session: Session, shown: string): Promise<void> {
  if (isSeenLately(session)) return;
  const { organisation, device } = session;
  await transaction.run(
    'UPDATE device SET last_seen = ?, mark = COALESCE(?, mark) WHERE organisation = ? AND uuid = ?',
    ...[Date.now(), shown || null, organisation, device],
  );
  await dropMarks(transaction, session);
}

/** Who fetches without showing a mark knows nothing of them. */
export const noteUnmarked = (transaction: Transaction, { organisation, device }: Sender): Promise<void> =>
  transaction.run(
    "UPDATE device SET mark = '' WHERE organisation = ? AND uuid = ? AND mark <> ''",
    ...[organisation, device],
  );

/** The device that a request comes from, if it has signed in to that account before: its name is a secret of the two. */
export async function knownDevice(
  transaction: Transaction,
  email: string,
  request: FastifyRequest,
): Promise<string | undefined> {
  const row = await transaction.one<{ uuid: string }>(
    `SELECT uuid FROM device JOIN account ON account.organisation = device.organisation
     WHERE account.email = ? AND device.uuid = ? AND device.disowned = ''`,
    email,
    factsOf(request)['uuid'] ?? '',
  );
  return row?.uuid;
}

/** The device that has signed in to these books on the machine that a request comes from. */
export async function deviceOnMachine(
  transaction: Transaction,
  organisation: number,
  request: FastifyRequest,
): Promise<string | undefined> {
  const machine = machineOf(request);
  const devices = machine ? await devicesOf(transaction, organisation) : [];
  return devices.find(({ description, disowned }) => !disowned && JSON.parse(description).machine === machine)?.uuid;
}

interface StoredDevice {
  uuid: string;
  description: string;
  own_name: string;
  disowned: string;
  last_seen: number;
}

const devicesOf = (transaction: Transaction, organisation: number): Promise<StoredDevice[]> =>
  transaction.all('SELECT * FROM device WHERE organisation = ? ORDER BY last_seen DESC', organisation);

/**
 * Records name the devices that have changed them, and those whose change gave way. There a device is told its own name,
 * by which it knows itself, and of others what the list shows: earlier versions have stored the names themselves.
 */
export async function devicesShown(transaction: Transaction, { organisation, device }: Sender) {
  const devices = await devicesOf(transaction, organisation);
  const shown = new Map<unknown, string>(devices.map(({ uuid }) => [uuid, fingerprint(uuid)]));
  shown.set(device, device).set(fingerprint(device), device);
  /** A device may stand there by both its names. */
  const shownIn = (times: object) => {
    const named: Record<string, number> = {};
    for (const [device, time] of Object.entries(times)) {
      const name = shown.get(device) ?? device;
      named[name] = Math.max(named[name] ?? 0, time);
    }
    return named;
  };
  return <Record extends Content>(record: Record): Record => {
    const names = ['editedOn', 'overruled'].filter((field) => shown.has(record[field]));
    const lists = ['edits', 'yieldedOn', 'deletedOn'].filter(
      (field) => record[field] && typeof record[field] === 'object',
    );
    return {
      ...record,
      ...Object.fromEntries(names.map((field) => [field, shown.get(record[field])])),
      ...Object.fromEntries(lists.map((field) => [field, shownIn(record[field] as object)])),
    };
  };
}

/** A browser calls itself 3 when it signs in. */
const typeOf = (said: string) => (said === '3' ? 6 : Number(said));

function entryOf({ uuid, description, own_name, last_seen }: StoredDevice): DeviceListEntry {
  const facts = JSON.parse(description) as Record<string, string | undefined>;
  const fact = (name: string) => facts[name] ?? '';
  return {
    uuid: fingerprint(uuid),
    device_type: typeOf(fact('device_type')),
    customDeviceNameByClient: own_name,
    device_market_name: fact('device_market_name'),
    device_nameby_user: fact('device_nameby_user'),
    device_model: fact('device_model'),
    device_brand: fact('device_brand'),
    os_version: fact('os_version'),
    app_version: fact('app_version'),
    browser: fact('browser'),
    operating_system: fact('operating_system'),
    lastActive: last_seen,
  };
}

export async function listDevices(
  transaction: Transaction,
  { organisation, device }: Sender,
): Promise<Omit<DeviceListReply, 'status'>> {
  const devices = await devicesOf(transaction, organisation);
  return {
    deviceList: devices.map(entryOf),
    notMyDeviceList: devices.filter(({ disowned }) => disowned).map(({ uuid }) => fingerprint(uuid)),
    currentUuid: fingerprint(device),
  };
}

const deviceListed = async (transaction: Transaction, organisation: number, listed: string) =>
  (await devicesOf(transaction, organisation)).find(({ uuid }) => fingerprint(uuid) === listed)?.uuid;

export async function nameDevice(
  transaction: Transaction,
  { organisation }: Sender,
  listed: string,
  name: string,
): Promise<void> {
  const uuid = await deviceListed(transaction, organisation, listed);
  if (!uuid || !name.trim()) throw new Refusal(status.deviceNameStays, 'The device keeps its name.');
  await transaction.run(
    'UPDATE device SET own_name = ? WHERE organisation = ? AND uuid = ?',
    ...[name, organisation, uuid],
  );
}

/** Whoever has the device now is signed out, and the account no longer trusts it. */
export async function disownDevice(
  transaction: Transaction,
  { organisation, device }: Sender,
  listed: string,
  reason: string,
): Promise<void> {
  const uuid = await deviceListed(transaction, organisation, listed);
  if (!uuid || uuid === device) throw new Refusal(status.deviceStays, 'This device cannot be given up.');
  // In this order, or one that renews its sign-in in the same moment would not be shown as given up.
  await transaction.run(
    'DELETE FROM session WHERE device = ? AND account IN (SELECT id FROM account WHERE organisation = ?)',
    ...[uuid, organisation],
  );
  await transaction.run(
    'UPDATE device SET disowned = ? WHERE organisation = ? AND uuid = ?',
    ...[reason, organisation, uuid],
  );
}
