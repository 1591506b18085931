/*
 * Checks the meter that finds the longest time the event loop was blocked, and the text that
 * reports it, also when measuring fails.
 */
import { expect, it, vi } from 'vitest';
import { pauseText, watchWindowPauses } from '../../../../src/main/local/engine/window-pauses.ts';

it('measures a pause of this very process', async () => {
  const meter = watchWindowPauses();
  await new Promise(resolve => setTimeout(resolve, 50));
  const end = performance.now() + 120;
  // Blocks the event loop for 120 ms; the limit of 80 leaves room for coarse timing.
  while (performance.now() < end);
  const reading = meter.stop();
  expect(meter.stop()).toBe(reading);
  expect(await reading).toBeGreaterThan(80);
});

it('says when it could not measure', async () => {
  const monitor = vi.fn(() => {
    throw new Error('no histogram');
  });
  expect(pauseText(await watchWindowPauses({ monitor }).stop())).toBe(
    'longest window pause not measured',
  );
  expect(pauseText(12)).toBe('longest window pause 12 ms');
});
