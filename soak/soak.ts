/**
 * Several devices work on one set of books while the network and the server fail again and again;
 * then every one of them must hold the same books, with nothing lost. After that they do so with the real forms, once
 * more with a server that is put back to earlier copies, and with two servers on one database.
 * `node soak/soak.ts [operations] [seed]`
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate, setTimeout } from 'node:timers/promises';
import { seededRandom } from '../books/records/testing.ts';
import { ensurePostgres } from '../scripts/ensure-postgres.ts';
import { newDatabase, ThrowawayPostgres } from '../scripts/throwaway-postgres.ts';
import { Device } from './device.ts';
import { judge } from './judge.ts';
import { keepShop } from './shop.ts';
import { calm, TestServer } from './test-server.ts';

const stormy = { before: 0.05, after: 0.1, delay: 3, outage: 200 };

/** Answers every fault found; an empty list means that nothing was lost. */
export async function soak(operations: number, seed: number): Promise<string[]> {
  const random = seededRandom(seed);
  const folder = await mkdtemp(join(tmpdir(), 'soak-'));
  const server = new TestServer(folder, random);
  await server.start();
  await server.signUp();
  const devices = ['desk', 'home', 'shop'].map((name) => new Device(name, folder, server, random));
  for (const device of devices) await device.open();
  await devices[0].sync();

  const deeds: [chance: number, deed: (device: Device) => unknown][] = [
    [0.2, (device) => device.sell()],
    [0.05, (device) => device.earn()],
    [0.1, (device) => device.addProduct()],
    [0.3, (device) => device.change()],
    [0.08, (device) => device.delete()],
    [0.07, (device) => device.choose()],
    [0.01, (device) => device.renumber()],
    [0.15, () => setTimeout(random() * 5)],
    [0.03, (device) => device.reopen()],
    [0.01, async () => (await server.stop(), await server.start())],
  ];
  try {
    server.weather = stormy;
    for (let operation = 0; operation < operations; operation++) {
      const device = devices[Math.floor(random() * devices.length)];
      let draw = random();
      await deeds.find(([chance]) => (draw -= chance) < 0)?.[1](device);
      // What has arrived meanwhile comes between two deeds.
      await setImmediate();
    }
    server.weather = calm;
    // The first round sends what is left. In the second, deleted records are restored that others have changed; all have
    // them after the third.
    for (const device of [...devices, ...devices, ...devices]) {
      const end = await device.sync();
      if (end !== 'complete') return [`${device.name} ended as ${end}`];
    }
    for (const device of devices) await device.reopen();
    const { access_token } = await server.signIn('judge');
    return judge(devices, await server.records(access_token), server.arrivals);
  } finally {
    for (const device of devices) device.close();
    await server.stop();
    await rm(folder, { recursive: true });
  }
}

if (import.meta.main) {
  const [operations = 10_000, seed = Date.now() % 1_000_000] = process.argv.slice(2).map(Number);
  console.log(`${operations} operations, seed ${seed}`);
  const faults = await soak(operations, seed);
  for (const isPutBack of [false, true]) faults.push(...(await keepShop(operations, seed, isPutBack)));
  if (ensurePostgres()) {
    const postgres = await ThrowawayPostgres.start();
    faults.push(...(await keepShop(operations, seed, false, await newDatabase(postgres.address))));
    await postgres.end();
  }
  console.log(faults.length ? faults.join('\n') : 'Nothing was lost.');
  process.exitCode = faults.length ? 1 : 0;
}
