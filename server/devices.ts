import type { FastifyRequest } from 'fastify';
import { decodeHeader } from '../protocol/wire.ts';
import type { Transaction } from './database.ts';
import { newSecret } from './secrets.ts';

/** What a request tells of the device that it comes from. */
function factsOf(request: FastifyRequest): Record<string, string> {
  const facts = (request.body as { DeviceUUIDInfo?: Record<string, unknown> } | undefined)?.DeviceUUIDInfo ?? {};
  const texts = Object.entries(facts).filter(
    ([name, fact]) => typeof fact === 'string' && name.length + fact.length <= 250,
  );
  return Object.fromEntries(texts.slice(0, 30)) as Record<string, string>;
}

/** Remembers the device that signs in, and answers the name by which the server knows it. */
export async function rememberDevice(
  transaction: Transaction,
  organisation: number,
  request: FastifyRequest,
  known = '',
): Promise<string> {
  const facts = factsOf(request);
  const description = { device_type: decodeHeader(request.headers, 'Device-Type').slice(0, 250), ...facts };
  const uuid = known || facts['uuid'] || newSecret();
  const now = Date.now();
  await transaction.run(
    `INSERT INTO device (organisation, uuid, description, first_seen, last_seen) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (organisation, uuid) DO UPDATE SET description = excluded.description, last_seen = excluded.last_seen`,
    ...[organisation, uuid, JSON.stringify(description), now, now],
  );
  return uuid;
}

/** The device that a request comes from, if it has signed in to that account before: its name is a secret of the two. */
export async function knownDevice(
  transaction: Transaction,
  email: string,
  request: FastifyRequest,
): Promise<string | undefined> {
  const row = await transaction.one<{ uuid: string }>(
    `SELECT uuid FROM device JOIN account ON account.organisation = device.organisation
     WHERE account.email = ? AND device.uuid = ?`,
    email,
    factsOf(request)['uuid'] ?? '',
  );
  return row?.uuid;
}
