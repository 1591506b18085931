/*
 * Keeps a page size in one run and starts a second run over the same settings file to see what is
 * restored. The real settings and page zoom work together, with a mock in place of the letter size
 * setter.
 */
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { openLocalShellSettings } from '../../../../src/main/local/preferences/local-shell-settings.ts';
import { createPageZoom } from '../../../../src/main/local/preferences/page-zoom.ts';
import { openGate } from '../../../support/page-desktop.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

it.each([
  [0.5, 0.5],
  [1.25, 1.25],
  [3, 1.5],
])('a page of size %d begins so after a restart, with cards of %d', async (zoom, shown) => {
  const file = join(await temporaryFolder(), 'local-shell.json');
  // Settings, gate and mock are new at each start, so the second run can know the size from the
  // file alone.
  const start = async () => {
    const preferences = await openLocalShellSettings({ file, fallbackLanguage: 'en' });
    const { gate } = openGate();
    const setLetters = vi.fn();
    return { gate, setLetters, pageZoom: createPageZoom({ preferences, gate, setLetters }) };
  };
  const first = await start();
  expect([first.pageZoom.kept(), first.gate.lastAppliedZoom()]).toEqual([null, null]);
  await first.pageZoom.keep(zoom);
  const next = await start();
  expect(next.pageZoom.kept()).toBeCloseTo(zoom);
  expect(next.gate.lastAppliedZoom()).toBe(shown);
  // The letters get the full size, 3 in the last row, although the gate stops at 1.5. The first
  // run sets them through keep, the second without any such call.
  expect([first, next].map(({ setLetters }) => setLetters.mock.calls)).toEqual([
    [[zoom]],
    [[zoom]],
  ]);
});
