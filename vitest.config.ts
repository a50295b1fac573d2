import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{protocol,books,src,server,desktop,scripts,soak}/**/*.test.ts'],
    environment: 'node',
    silent: 'passed-only',
    // Everything runs at once, also on small machines; only what hangs may fail for its time.
    testTimeout: 60_000,
  },
});
