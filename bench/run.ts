import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Program } from '../e2e/program.ts';
import { buildWhenStale } from '../scripts/build.ts';
import { ensureBrowser } from '../scripts/ensure-browser.ts';
import { measureBooks } from './books.ts';
import { Device } from './device.ts';
import { measureExchange } from './exchange.ts';
import { measureLoad } from './load.ts';
import { measurePlaces } from './places.ts';
import { measureScreens } from './screens.ts';
import { measureStart } from './start.ts';
import { measureTill } from './till.ts';

/** `npm run bench -- 200000` measures a business with so many invoices. */
const invoices = Number(process.argv[2] ?? 50_000);
if (!ensureBrowser() || !buildWhenStale()) process.exit(1);

// Whatever is stored on the way lies in one folder, which goes when this process does. Each finds its own in it.
const folder = mkdtempSync(join(tmpdir(), 'quirewell-bench-'));
chmodSync(folder, 0o711);
process.env['TMPDIR'] = folder;
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => process.exit(130));

const program = await Program.prepare();
try {
  console.log(`Making the books of ten years, with ${invoices} invoices ...`);
  const device = await Device.prepare(program, invoices);
  await measureBooks(device);
  await measureExchange(device);
  await measureStart(device);
  await measureScreens(device);
  await measureTill(device);
  await measurePlaces(device);
  await measureLoad((name, time, most, { note } = {}) => device.report(name, time, most, note));
} finally {
  program.clean();
}
