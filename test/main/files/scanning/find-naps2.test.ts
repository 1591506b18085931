/*
 * Checks where the search for the NAPS2 program looks on each platform, and which paths typed on a
 * Mac are accepted. `computer` makes a fresh home folder and hands the search its platform,
 * folders and variables, and `put` and `keep` then set up the files and the saved path that a test
 * needs. The search is asked again after each change, so the order of those steps decides which
 * place wins. The last test skips the search and gives typed paths straight to the Mac path check.
 */
import { chmod, mkdir, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  naps2Search,
  summarizeNaps2Diagnostic,
} from '../../../../src/main/files/scanning/find-naps2.ts';
import { validateMacNaps2Path } from '../../../../src/main/files/scanning/mac-program-path.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { testPageDesktop } from '../../../support/page-desktop.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

async function computer(platform: NodeJS.Platform) {
  const home = await temporaryFolder();
  const { desktop } = await testDesktop();
  const { pageDesktop } = testPageDesktop(desktop);
  // Whatever folder the search asks for, it gets this home.
  const application = { ...pageDesktop.application, folder: () => home };
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warned.mockRestore());
  // Any other variable reads as undefined, so places that depend on one cannot lead to programs of
  // the computer that runs the test.
  const variables: Record<string, string> = { LOCALAPPDATA: join(home, 'Local') };
  const variable = (name: string) => variables[name];
  const search = naps2Search({
    desktop: { ...pageDesktop, application, variable },
    platform,
    clock: systemClock,
  });
  return {
    ...{ home, search, warned },
    keep: (path: string) =>
      pageDesktop.stores.open({ name: 'scanner-config' }).set('scanner.naps2.consolePath', path),
    async put(...path: string[]) {
      const file = join(home, ...path);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, '#!/bin/sh\n');
      // The Mac path check refuses a file without the execute bit, as the last test shows.
      await chmod(file, 0o755);
      return file;
    },
  };
}

it('looks on Windows where the person said, then in the usual places, then among its versions', async () => {
  const { search, put, keep, warned, home } = await computer('win32');
  expect(await search.findNaps2ConsolePath()).toBe(null);
  const older = await put('Local', 'NAPS2', 'app-7.4.2', 'NAPS2.Console.exe');
  await put('Local', 'NAPS2', 'app-7.10.0', 'NAPS2.Console.exe');
  expect(await search.findNaps2ConsolePath()).toBe(older);
  const usual = await put('Desktop', 'NAPS2', 'NAPS2.Console.exe');
  expect(await search.resolveNaps2Command()).toEqual([usual]);
  // A saved path that leads nowhere costs a warning but does not end the search: the usual place
  // still answers.
  keep(`${home}/gone.exe`);
  expect(await search.findNaps2ConsolePath()).toBe(usual);
  expect(warned).toHaveBeenCalledWith(`[scanner] override missing → ${home}/gone.exe`);
  const { resolved, checked } = summarizeNaps2Diagnostic(await search.getNaps2Diagnostic());
  expect(resolved).toBe(usual);
  // The first six entries are left out of the comparison. The saved path comes last in the list,
  // although it is the first to be tried.
  expect(checked.slice(6)).toEqual([
    `✓ ${usual}`,
    `✓ ${join(home, 'Local', 'NAPS2')} (2 app-* dirs)`,
    `✓ ${older} (squirrel scan)`,
    `✗ ${home}/gone.exe (manual override)`,
  ]);
  // The spaces around the path must not matter, and the saved path now wins over the usual place,
  // whose file still exists.
  keep(` ${older} `);
  expect(await search.findNaps2ConsolePath()).toBe(older);
});

it('looks on a Mac for the application, and nowhere on other systems', async () => {
  const { search, put } = await computer('darwin');
  const found = await put('Applications', 'NAPS2.app', 'Contents', 'MacOS', 'NAPS2');
  // On a Mac the application itself is started, and needs the word `console` as its first
  // argument.
  expect(await search.resolveNaps2Command()).toEqual([found, 'console']);
  const other = await computer('linux');
  await other.put('Desktop', 'NAPS2', 'NAPS2.Console.exe');
  expect(await other.search.findNaps2ConsolePath()).toBe(null);
});

it('takes on a Mac only what is the scanning program, however it is named', async () => {
  const { put, home } = await computer('darwin');
  const program = await put('NAPS2.app', 'Contents', 'MacOS', 'NAPS2');
  const other = await put('Other.app', 'Contents', 'MacOS', 'Other');
  const disguised = join(home, 'x', 'NAPS2.app', 'Contents', 'MacOS');
  await mkdir(disguised, { recursive: true });
  // The link has the right name in a rightly named bundle but leads to another program, so a check
  // of the typed name alone would accept it.
  await symlink(other, join(disguised, 'NAPS2'));
  for (const typed of [program, `"${home}/NAPS2.app/"`, ` ${home}/naps2.APP`]) {
    // Quotes, outer spaces and the last slash are dropped, and a bundle is completed to the
    // program inside it. `naps2.APP` passes the check of names in spite of its case and fails only
    // because a disk that tells case apart has no such file.
    const exists = typed.endsWith('APP') ? { code: 'NOT_FOUND' } : { ok: true, path: program };
    expect(validateMacNaps2Path(typed)).toMatchObject(exists);
  }
  const refusals: Record<string, string> = {
    '""': 'EMPTY',
    [`${home}/../NAPS2.app`]: 'INVALID_PATH',
    'NAPS2.app': 'NOT_ABSOLUTE',
    [other]: 'NOT_NAPS2_CONSOLE',
    [`${disguised}/NAPS2`]: 'NOT_NAPS2_CONSOLE',
  };
  for (const [typed, code] of Object.entries(refusals)) {
    expect(validateMacNaps2Path(typed)).toMatchObject({ ok: false, code });
  }
  await chmod(program, 0o644);
  expect(validateMacNaps2Path(program)).toMatchObject({ code: 'NOT_EXECUTABLE' });
});
