import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: { include: ['{protocol,src,server,desktop,scripts,soak}/**/*.test.ts'], environment: 'node', silent: 'passed-only' },
});
