import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['test/**/*.test.ts'],
    globalSetup: 'test/support/build-shipped.ts',
    testTimeout: 20_000,
    // Programs and windows take their time on a busy computer.
    expect: { poll: { timeout: 10_000 } },
  },
});
