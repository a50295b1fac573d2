import { defineConfig } from 'vitest/config';
import { findPostgres } from './scripts/ensure-postgres.ts';

/** What several servers do with one database. */
const ofMany = ['server/many.test.ts', 'soak/many.test.ts'];

export default defineConfig({
  oxc: { decorator: { legacy: true } },
  test: {
    environment: 'node',
    silent: 'passed-only',
    // Everything runs at once, also on small machines; only what hangs may fail for its time.
    testTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'all',
          include: ['{protocol,books,src,server,desktop,scripts,soak}/**/*.test.ts'],
          exclude: ofMany,
        },
      },
      // The server's once more, on its other engine.
      ...(findPostgres()
        ? [
            {
              extends: true as const,
              test: {
                name: 'postgresql',
                include: ['server/**/*.test.ts', ...ofMany],
                exclude: ['server/main.test.ts'],
                globalSetup: 'scripts/throwaway-postgres.ts',
              },
            },
          ]
        : []),
    ],
  },
});
