/*
 * Starts the window host on a virtual display and times a thousand `ping` calls to it. Each call
 * waits for the answer to the one before, so a median of 250 ms means 250 µs for one round trip.
 */
import { join } from 'node:path';
import { createWindowHost, windowHostPrograms } from '../../src/platform/window-host.ts';
import { BUILD } from '../build.mjs';
import { startVirtualDisplay } from '../display.mjs';
import { medianMs } from '../measure.ts';

const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;
const host = createWindowHost(windowHostPrograms(join(BUILD, 'window-host')));
await host.start({ name: 'Bench', icons: '', switches: {}, schemes: [] });

const thousandCalls = await medianMs(9, async () => {
  for (let call = 0; call < 1000; call += 1) await host.call('ping', {});
});
console.log(
  `a thousand calls to the window host, one after the other: ${thousandCalls.toFixed(0)} ms`,
);
host.end();
await display.stop();
