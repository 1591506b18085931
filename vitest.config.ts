import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['test/**/*.test.ts'],
    globalSetup: 'test/support/build-shipped.ts',
    setupFiles: ['test/support/own-session.ts', 'test/support/equal-bytes.ts'],
    // Programs and windows take their time on a busy computer.
    testTimeout: 240_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
