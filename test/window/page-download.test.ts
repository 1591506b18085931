import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createPageDownloads } from '../../src/main/files/downloads/page-downloads.ts';
import { systemClock } from '../../src/shared/timers.ts';
import { openGate } from '../support/page-desktop.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

test('what the page made lands whole where the person says, or nowhere', async () => {
  const folder = await temporaryFolder();
  const { gate } = openGate();
  const log: string[] = [];
  const session = desktop.sessions.fromPartition('workspace');
  const downloads = createPageDownloads({
    pageOrigin: 'https://workspace.test',
    refusal: () => null,
    downloadsFolder: () => folder,
    safeName: name => name,
    dialogOpened: gate.pageFileDialogOpened,
    dialogTitle: () => 'Save the file to this computer',
    mark: async () => true,
    tellEnd: () => {},
    track: () => {},
    windowFacts: () => 'no window',
    clock: systemClock,
    log: line => log.push(line),
  });
  // Must be connected before the page clicks its link, or the download would begin unheard.
  session.on('download', downloads.onWillDownload);
  const { page } = desktop.windows.create({ width: 500, height: 400, page: { session } });
  await page.load('data:text/html,<p>Notes</p>');

  async function save(name: string, key: string) {
    // The name is pasted between single quotes, so it must not contain one. The braces keep `link`
    // local, so that a second run in the same page can declare it again.
    await page.run(`{
      const link = document.createElement('a');
      link.href = 'data:text/plain,' + 'a'.repeat(300_000);
      link.download = '${name}';
      link.click();
    }`);
    // The last line may still be the 'ended' of the save before. Waiting for 'opened' first keeps
    // the loop below from stopping at once.
    await expect.poll(() => log.at(-1)).toMatch('opened');
    // The dialog may not take keys yet when the log says it is open, so the key is repeated every
    // 100 ms until the end is logged.
    while (!log.at(-1)?.includes('ended')) {
      xdotool('key', key);
      await new Promise(resolve => setTimeout(resolve, 100));
    }
    return log.at(-1);
  }

  expect(await save('notes.txt', 'Return')).toBe('local-files download ended: saved');
  expect(statSync(join(folder, 'notes.txt')).size).toBe(300_000);
  expect(await save('unwanted.txt', 'Escape')).toBe('local-files download ended: cancelled');
  // The cancelled file must leave nothing in the folder, not even a partial one, and no dialog may
  // still count as open.
  expect([readdirSync(folder), gate.openPageDialogs()]).toEqual([['notes.txt'], 0]);
});
