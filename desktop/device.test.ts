import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Device } from './device.ts';

test('a folder is another device on another machine, and knows what was chosen', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-device-'));
  const idOn = (machine: string) => new Device(folder, machine).facts.device_Id;
  const device = new Device(folder, 'old laptop');
  device.choose({ name: 'language', text: 'hi' });
  device.choose({ name: 'receipt-printer', text: 'Counter' });
  device.choose({ name: 'receipt-printer', text: null });
  const { device_Id: id } = device.facts;
  expect([idOn('old laptop'), idOn('')]).toEqual([id, id]);
  const next = idOn('new laptop');
  expect(next).not.toBe(id);
  expect(idOn('new laptop')).toBe(next);
  expect(new Device(folder, 'new laptop').choices).toEqual({ language: 'hi' });
  rmSync(folder, { recursive: true });
});
