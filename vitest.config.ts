import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['test/**/*.test.ts'],
    globalSetup: 'test/support/build-shipped.ts',
    setupFiles: 'test/support/equal-bytes.ts',
    // Tests read English on a computer that speaks another language, and print on no printer it has.
    env: { LANGUAGE: 'en', CUPS_SERVER: '/nowhere' },
    // Programs and windows take their time on a busy computer.
    testTimeout: 240_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 60_000 } },
  },
});
