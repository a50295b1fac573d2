import type { FastifyRequest } from 'fastify';
import { newSecret } from './secrets.ts';
import { headerOf } from './doors.ts';
import type { Transaction } from './database.ts';

/** Remembers the device that signs in, and answers the name by which the server knows it. */
export async function rememberDevice(
  transaction: Transaction,
  organisation: number,
  request: FastifyRequest,
  known = '',
): Promise<string> {
  const facts = (request.body as { DeviceUUIDInfo?: Record<string, unknown> }).DeviceUUIDInfo ?? {};
  const texts = Object.entries(facts).filter(([, fact]) => typeof fact === 'string' && fact.length <= 200);
  const description: Record<string, unknown> = {
    device_type: headerOf(request, 'Device-Type'),
    ...Object.fromEntries(texts),
  };
  const uuid = known || String(description['uuid'] || newSecret());
  const now = Date.now();
  await transaction.run(
    `INSERT INTO device (organisation, uuid, description, first_seen, last_seen) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (organisation, uuid) DO UPDATE SET description = excluded.description, last_seen = excluded.last_seen`,
    ...[organisation, uuid, JSON.stringify(description), now, now],
  );
  return uuid;
}
