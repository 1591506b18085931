/*
 * Freezes the services of a played bus with SIGSTOP, so that they stay present but never answer,
 * and checks that a window still loads its page.
 */
import { afterAll, expect, test } from 'vitest';
import { startBus } from './played-bus.ts';
import { realDesktop } from './real-desktop.ts';

let endBus = () => {};
const { desktop } = realDesktop(async () => {
  const bus = await startBus('screen-reader.py', () => {});
  endBus = bus.end;
  bus.services.kill('SIGSTOP');
});
afterAll(() => endBus());

test('windows come up where the service for screen readers hangs', async () => {
  const { page } = desktop.windows.create({ width: 300, height: 200 });
  await page.load('data:text/html,<title>here</title>');
  expect(page.title()).toBe('here');
});
