/*
 * Checks the marker by which one run learns that the run before it stopped behind a cover.
 */
import { expect, it } from 'vitest';
import { openCoverMarker } from '../../../src/main/idle-lock/cover-marker.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

it('tells the next run of a cover that never ended', async () => {
  const localFolder = await temporaryFolder();
  const first = openCoverMarker({ localFolder });
  await first.set();
  const second = openCoverMarker({ localFolder });
  // The first run has set the marker itself and still finds none: `found` tells what was there at
  // opening.
  expect([first.found(), second.found()]).toEqual([false, true]);
  // A cover may end before its marker is written.
  await Promise.all([second.set(), second.clear(), second.clear()]);
  expect(openCoverMarker({ localFolder }).found()).toBe(false);
});
