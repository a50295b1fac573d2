import { networkInterfaces } from 'node:os';
import { expect, test } from 'vitest';
import { isThisMachine } from './this-machine.ts';

const cards = Object.values(networkInterfaces()).flatMap((card) => card!);
const outward = cards.find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? '127.0.0.1';

test.each([
  ['http://127.0.0.2:4301/', true],
  ['http://[::1]:4301/', true],
  [`http://${outward}:4301/`, true],
  ['http://198.51.100.7:4301/', false],
  ['https://127.books.example/', false],
])('%s is this machine: %s', (address, isHere) => expect(isThisMachine(address)).toBe(isHere));
