import { join } from 'node:path';
import { defineConfig } from '@playwright/test';
import { findBrowser } from './desktop/browser.ts';
import { findFirefox } from './e2e/firefox.ts';

export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  workers: 4,
  // What fails by chance is told of, and does not hold up anybody's work.
  retries: 1,
  // A busy machine is slow, not wrong.
  timeout: 240_000,
  expect: { timeout: 40_000 },
  reporter: [['list'], ['json', { outputFile: 'dist/reports/journeys.json' }]],
  use: { viewport: { width: 1280, height: 800 }, actionTimeout: 60_000 },
  projects: [
    {
      name: 'chromium',
      use: { launchOptions: { executablePath: findBrowser(process.env['QUIREWELL_BROWSER'] ?? null) ?? undefined } },
    },
    // Who has no Chromium opens the printed address in what there is.
    ...(findFirefox()
      ? [
          {
            name: 'firefox',
            testMatch: /(invoice|paper|till)\.spec\.ts/,
            use: {
              browserName: 'firefox' as const,
              channel: 'moz-firefox',
              launchOptions: { executablePath: join(import.meta.dirname, 'e2e/firefox.ts') },
            },
          },
        ]
      : []),
  ],
});
