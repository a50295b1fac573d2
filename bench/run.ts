import { createServer } from 'node:http';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { build } from 'esbuild';
import type { Measure } from './page.ts';

const browser = process.env['QUIREWELL_BROWSER'] ?? '/usr/bin/chromium';

const { outputFiles } = await build({
  entryPoints: ['bench/page.ts'],
  bundle: true,
  write: false,
  format: 'iife',
  define: { ngDevMode: 'false' },
});
const script = outputFiles[0].text;
const server = createServer((request, response) => {
  response.setHeader('Content-Type', request.url === '/page.js' ? 'text/javascript' : 'text/html');
  response.end(
    request.url === '/page.js' ? script : '<!doctype html><title>Bench</title><script src="/page.js"></script>',
  );
});
await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
const address = server.address() as { port: number };

const profile = await mkdtemp(join(tmpdir(), 'quirewell-bench-'));
const context = await chromium.launchPersistentContext(profile, { executablePath: browser });
let missed = 0;
try {
  const page = await context.newPage();
  page.on('pageerror', (error) => console.error(error));
  await page.goto(`http://127.0.0.1:${address.port}/`);
  const measures = await page.evaluate(() => (globalThis as unknown as { run(): Promise<Measure[]> }).run());
  for (const { name, ratio, bound, detail } of measures) {
    const kept = ratio <= bound;
    if (!kept) missed++;
    const figures = bound === Infinity ? '' : `${ratio.toFixed(4)} of at most ${bound}  ${kept ? 'ok' : 'MISSED'}  `;
    console.log(`${name.padEnd(48)} ${figures}(${detail})`);
  }
} finally {
  await context.close();
  server.close();
  await rm(profile, { recursive: true, force: true });
}
process.exit(missed ? 1 : 0);
