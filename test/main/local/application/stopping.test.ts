/*
 * Measures one whole start, then shuts further ones down at fractions of that time, and checks
 * that each ends in `stopped` and that the installation still starts as new.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { installation } from './running-application.ts';

test('a stop at any moment of the start ends in order, and the next start is clean', async () => {
  const computer = await installation();
  const began = performance.now();
  const whole = await computer.start();
  const duration = performance.now() - began;
  await whole.application.shutdown();

  for (const part of [0, 0.05, 0.15, 0.3, 0.5, 0.7, 0.9]) {
    const { application, log, state, front } = await computer.make();
    const started = application.start();
    // With a whole start of 400 ms, the part 0.3 stops after 120 ms.
    await sleep(duration * part);
    await application.shutdown();
    // The interrupted start must settle too, not hang.
    await started;
    expect(log.at(-1)).toBe('stopped');
    expect(state().phase).toBe('stopping');
    expect([front.isOpen, front.isLocked]).toEqual([false, true]);
  }

  const last = await computer.start();
  await last.shows('recovery-key');
  expect(last.state().access?.state).toBe('first-run');
});
