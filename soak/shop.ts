/**
 * Several people keep one shop's books with the real forms, each on a device of their own with a clock of its own, while
 * the line breaks and the server is killed. In the end all hold the same, and the books balance. Everything follows from
 * the seed: what has gone wrong once goes wrong again.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { customer, deposit, fixedAsset, supplier } from '../books/core/accounts/account-types.ts';
import { sumOf } from '../books/records/documents/amounts.ts';
import { addParty, addProduct, deeds } from './deeds.ts';
import { writeOddly } from './odd-records.ts';
import { Phone } from './phone.ts';
import { ServerPair } from './server-pair.ts';
import { ServerProcess } from './server-process.ts';
import { judgeShop } from './shop-judge.ts';
import { Till } from './till.ts';
import { fates, World } from './world.ts';

const hour = 3_600_000;
/** One run, and what it mends, takes a few dozen. */
const mostRequests = 1000;
const begins = Date.UTC(2026, 3, 1, 8);

/** Each fault with what had been done to the records that it names. */
const explained = (faults: readonly string[], { history }: World): string[] =>
  faults.map((fault) => {
    const keys = fault.match(/\w+_\d{13}\w+/g) ?? [];
    const about = history.filter((line) => keys.some((key) => line.includes(key)));
    return [fault, ...about].join('\n    ');
  });

/** Answers every fault found, with its history; an empty list means that all is well. */
export async function keepShop(steps: number, seed: number, isPutBack = false, database = ''): Promise<string[]> {
  const folder = await mkdtemp(join(tmpdir(), 'shop-'));
  const server = database ? new ServerPair(folder, database) : new ServerProcess(folder);
  await server.start();
  await server.signUp();
  const { access_token: phoneToken } = await server.signIn('phone');
  const world = new World(seed, begins);
  const phone = new Phone(() => `${server.address}/`, phoneToken, world);
  const { random, chance, pick } = world;
  const tills = ['desk', 'home', 'shop'].map((name) => new Till(name, world, folder, server, begins));
  const offline = new Set<string>();
  const act = (till: Till, deed: () => unknown) => world.act(till.name, till.isBusy, deed);

  async function pass(fate: Parameters<World['pass']>[0], who?: string): Promise<void> {
    const name = await world.pass(fate, who, offline);
    await act(
      tills.find((till) => till.name === name)!,
      () => undefined,
    );
  }
  async function level(till: Till): Promise<void> {
    await act(till, () => void till.sync());
    for (let count = 0; till.isBusy(); count++) {
      if (count > mostRequests) throw new Error(`${till.name} comes to no end`);
      await pass('answered', till.name);
    }
  }

  const onDevice = (what: string, change: (name: string) => void) => () => {
    const { name } = pick(tills);
    world.note(what, name);
    change(name);
  };
  const onServer = (what: string, change: () => Promise<void>) => () => {
    world.note(what, 'server');
    return change();
  };
  /** By some hours, or by a year or more. */
  const wrongTime = () => Math.round((random() - 0.5) * (chance(0.8) ? 60 : 20_000)) * hour;
  const events: [number, () => unknown][] = [
    [3, onDevice('loses its line', (name) => offline.add(name))],
    [5, onDevice('has a line', (name) => offline.delete(name))],
    [1, onDevice('has another time', (name) => world.clocks.set(name, wrongTime()))],
    [database ? 10 : 1, onServer('is killed', () => server.fall())],
    [2, onServer('is told something odd', () => writeOddly(server.address, phoneToken, world))],
    [4, onServer('is told something by a phone', () => phone.use())],
    [isPutBack ? 1 : 0, onServer('is copied', () => server.keepCopy())],
    [isPutBack ? 1 : 0, onServer('is put back to that copy', () => server.putBack())],
  ];

  try {
    for (const till of tills) await till.open();
    await level(tills[0]);
    for (const type of [customer, customer, customer, supplier, supplier, supplier, fixedAsset, deposit]) {
      await act(tills[0], () => addParty(tills[0], type));
    }
    for (let count = 0; count < 5; count++) await act(tills[0], () => addProduct(tills[0]));
    for (const till of tills) await level(till);
    if (isPutBack) await server.keepCopy();

    const draw = <Deed>(from: readonly (readonly [number, Deed])[]): Deed => {
      let place = random() * sumOf(from, ([weight]) => weight);
      return from.find(([weight]) => (place -= weight) < 0)![1];
    };
    for (let step = 0; step < steps; step++) {
      // Most of the time the line works, and some devices are left without one for long.
      if (world.isWaiting() && chance(0.75)) await pass(chance(0.93) ? 'answered' : pick(fates));
      else if (chance(0.03)) await draw(events)();
      else {
        const till = pick(tills);
        const deed = draw(deeds);
        await act(till, () => deed(till));
        if (!till.isBusy() && chance(0.3)) await act(till, () => void till.sync());
        if (chance(0.01)) {
          world.note('ends and starts again');
          till.close();
          await till.open();
        }
      }
    }
    offline.clear();
    await server.settled();
    // The first round sends what is left, the others what was mended on its account.
    for (const till of [...tills, ...tills, ...tills]) await level(till);

    const { access_token } = await server.signIn('judge');
    return explained(judgeShop(tills, await server.records(access_token), isPutBack), world);
  } finally {
    for (const till of tills) till.close();
    world.end();
    await server.stop();
    await rm(folder, { recursive: true });
  }
}
