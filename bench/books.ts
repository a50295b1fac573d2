import { createServer } from 'node:http';
import { mkdtemp, rm } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from '@playwright/test';
import { build } from 'esbuild';
import { buildApp } from '../server/app.ts';
import { settingsFrom } from '../server/settings.ts';
import type { Measure } from './timing.ts';

declare global {
  var fillBench: () => Promise<void>;
  var run: (serverAddress: string) => Promise<Measure[]>;
}

/** The local books and their synchronisation in a page of their own, held against the bare database. */
export async function measureBooks(executablePath: string): Promise<Measure[]> {
  const { outputFiles } = await build({
    entryPoints: ['bench/page.ts'],
    bundle: true,
    write: false,
    format: 'iife',
    define: { ngDevMode: 'false' },
  });
  const pages = createServer((request, response) => {
    const isScript = request.url === '/page.js';
    response.setHeader('Content-Type', isScript ? 'text/javascript' : 'text/html');
    response.end(
      isScript ? outputFiles[0].text : '<!doctype html><title>Bench</title><script src="/page.js"></script>',
    );
  });
  await new Promise<void>((ready) => pages.listen(0, '127.0.0.1', ready));
  const origin = `http://127.0.0.1:${(pages.address() as AddressInfo).port}`;

  const folder = await mkdtemp(join(tmpdir(), 'quirewell-bench-'));
  const server = await buildApp({ ...settingsFrom({}), dataFolder: join(folder, 'server'), allowedOrigins: [origin] });
  const serverAddress = `${await server.listen({ host: '127.0.0.1', port: 0 })}/`;
  const inBrowser = async <Answer>(work: (page: Page) => Promise<Answer>): Promise<Answer> => {
    const context = await chromium.launchPersistentContext(join(folder, 'profile'), { executablePath });
    try {
      const page = context.pages()[0];
      page.on('pageerror', (error) => console.error(error));
      await page.goto(origin);
      return await work(page);
    } finally {
      await context.close();
    }
  };
  try {
    await inBrowser((page) => page.evaluate(() => fillBench()));
    // The books are opened by a browser that has nothing else to clear away.
    return await inBrowser((page) => page.evaluate((address) => run(address), serverAddress));
  } finally {
    pages.close();
    await server.close();
    await rm(folder, { recursive: true, force: true });
  }
}
