/*
 * Covers how the updater fits itself to the computer it runs on: which kind of file it takes, when
 * it is off, how Windows is asked and the installer started, what holds an install back and where
 * a notice leads. The tests that need a desktop take it from testDesktop and watch what is logged,
 * run or asked of the host. The check for open documents works on a real temporary folder instead.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { newSigningKey, pinnedKeys } from '../../../../development/updates/signing.ts';
import { busyReasons } from '../../../../src/main/local/updates/installing/busy-reasons.ts';
import { quietNotices } from '../../../../src/main/local/updates/telling/quiet-notices.ts';
import type { UpdateNoticeKind } from '../../../../src/main/local/updates/telling/update-notice.ts';
import { updatesHere } from '../../../../src/main/local/updates/updates-here.ts';
import { windowsPowerShellPath } from '../../../../src/main/utils/power-shell.ts';
import type { Programs } from '../../../../src/platform/programs.ts';
import type { UpdateValues } from '../../../../src/shared/build-values.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const PAGE = 'https://kelvora.example/download';
/**
 * Both key sets are made anew for each run, so no test can lean on a fixed key.
 */
const VALUES: UpdateValues = {
  selfUpdate: 'on',
  channel: 'stable',
  feedOrigin: 'https://updates.kelvora.example',
  keys: pinnedKeys({ release: [newSigningKey()], freshness: [newSigningKey()] }),
  sequenceFloor: '1',
  downloadPage: PAGE,
  windowsPublisher: JSON.stringify({ commonName: 'K', organization: 'K', country: 'IL' }),
  testCertificateSha256: '',
};

interface Computer {
  readonly platform: NodeJS.Platform;
  readonly version?: string;
  readonly values?: UpdateValues | null;
}

// Each row names either what is taken or why nothing is. Where takes is left out, the result must
// be undefined; where off is left out, the log must stay empty.
it.each<Computer & { takes?: string; off?: string }>([
  { platform: 'win32', takes: 'nsis, and installs it' },
  { platform: 'darwin', takes: 'dmg' },
  { platform: 'linux', off: 'platform' },
  { platform: 'win32', version: 'v1', off: 'version' },
  { platform: 'win32', values: null, off: 'off' },
  {
    platform: 'win32',
    values: { ...VALUES, channel: 'beta' },
    off: 'LOCAL_UPDATE_BUILD_INVALID (channel)',
  },
])('on $platform it takes $takes, or is off: $off', async ({ takes, off, ...computer }) => {
  // A default fills in for undefined alone, so a row with null for values keeps its null and is
  // reported as off.
  const { platform, version = '1.0.0', values = VALUES } = computer;
  const { desktop } = await testDesktop();
  const application = { ...desktop.application, platform, version };
  const log: string[] = [];
  const here = updatesHere({ ...desktop, application }, { values, log: line => log.push(line) });
  // On Windows installing is expected and gives 'nsis, and installs it'; on darwin it is missing,
  // so the kind 'dmg' stands alone.
  const installs = here?.installing ? ', and installs it' : '';
  expect(here ? here.target.kind + installs : undefined).toBe(takes);
  expect(log).toEqual(off ? [`update: LOCAL_UPDATE_SERVICE_OFF ${off}`] : []);
});

it('asks Windows itself, and waits only for the installer that nobody sees', async () => {
  const { desktop } = await testDesktop();
  const application = { ...desktop.application, platform: 'win32', version: '1.0.0' } as const;
  // The answer none is read as a connection that is not metered, so mayDownload gives true below.
  const run = vi.fn<Programs['run']>(async () => ({ code: 0, stdout: 'none' }));
  const startDetached = vi.fn(async () => {});
  const computer = {
    ...desktop,
    application,
    programs: { ...desktop.programs, run, startDetached },
  };
  const here = updatesHere(computer, { values: VALUES, log: () => {} });
  // unreachable throws, so the test ends here if installing is missing, and the types are narrowed
  // without a cast.
  const { mayDownload, startInstaller } = here?.installing ?? expect.unreachable();

  expect(await mayDownload?.()).toBe(true);
  const [program, , { env } = expect.unreachable()] = run.mock.lastCall ?? [];
  expect(program).toBe(windowsPowerShellPath());
  // PSModulePath leads to the Modules folder beside the program, and the env given to run names no
  // other variable.
  expect(env).toEqual({ PSModulePath: program?.replace('powershell.exe', 'Modules') });

  // A visible start goes to startDetached with its two switches. The hidden one goes through run,
  // whose exit code 1 makes the start fail. The counts below follow from that: run was called once
  // for mayDownload and once for the hidden start, startDetached once.
  await startInstaller('C:\\a.exe', 'at-start');
  expect(startDetached.mock.calls).toEqual([['C:\\a.exe', ['--updated', '--force-run']]]);
  run.mockResolvedValue({ code: 1, stdout: '' });
  await expect(startInstaller('C:\\a.exe', 'at-start-hidden')).rejects.toThrow();
  expect([run.mock.calls.length, startDetached.mock.calls.length]).toEqual([2, 1]);
});

it('keeps an install back while a document may be open elsewhere', async () => {
  const workingCopyRoot = join(await temporaryFolder(), 'wc');
  expect(busyReasons({ workingCopyRoot })).toEqual([]);
  await mkdir(workingCopyRoot);
  // A plain file in the folder is no reason by itself, so the lock alone is reported. The folder
  // made below does count as an open document.
  await writeFile(join(workingCopyRoot, 'file'), '');
  expect(busyReasons({ workingCopyRoot, locked: () => true })).toEqual(['locked']);
  await mkdir(join(workingCopyRoot, 'copy'));
  // A lock check that throws counts as locked, so doubt holds the install back.
  const unknown = () => {
    throw new Error('Nobody knows.');
  };
  const both = ['document-open-elsewhere', 'locked'];
  expect(busyReasons({ workingCopyRoot, locked: unknown })).toEqual(both);
  // A file in the place of the folder cannot be listed, and that is taken as a document open
  // elsewhere, not as an empty folder.
  const unreadable = join(workingCopyRoot, 'file');
  expect(busyReasons({ workingCopyRoot: unreadable })).toEqual(['document-open-elsewhere']);
});

it('tells without a sound, and leads to where the notice says', async () => {
  const { desktop, host } = await testDesktop();
  const show = vi.fn();
  const openAddress = vi.fn(async () => {});
  const tell = quietNotices({
    ...{ notifications: desktop.notifications, language: () => 'en', log: () => {} },
    ...{ build: { test: true, downloadPage: PAGE }, show, openAddress },
  });
  // Tells one notice and presses it as a user would: the id is taken from the last request to the
  // host and sent back in the answer. The rest of the request is returned for comparison.
  const press = (kind: UpdateNoticeKind) => {
    tell({ kind, version: '1.1.0' });
    const { notification = 0, ...shown } = host.asked('notification.show').at(-1) ?? {};
    host.fire('notification.answered', { notification, how: 'pressed', button: 0, text: '' });
    return shown;
  };
  const title = 'A new version of Kelvora is ready (Test build)';
  expect(press('ready')).toMatchObject({ title, silent: true });
  expect([show.mock.calls.length, openAddress.mock.calls]).toEqual([1, []]);
  // This press opens the download page and leaves the count of show at 1, where the ready notice
  // had called show and opened no address.
  press('download-by-hand');
  expect([show.mock.calls.length, openAddress.mock.calls]).toEqual([1, [[PAGE]]]);
});

// A folder directly under a drive is taken, as D:\Win is. A deeper path, forward slashes, a
// network share or no value at all fall back to C:\Windows.
it.each([
  ['D:\\Win', 'D:\\Win'],
  ['C:\\a\\b', 'C:\\Windows'],
  ['C:/Windows', 'C:\\Windows'],
  ['\\\\server\\share', 'C:\\Windows'],
  [undefined, 'C:\\Windows'],
])('finds the script host where Windows is said to lie in %s', (root, windows) => {
  const path = `${windows}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;
  expect(windowsPowerShellPath(root)).toBe(path);
});
