/*
 * Tests how the parts of the program are made and what they are handed: keys, folders, channel
 * names, a launcher to wrap, and a setup to log with. Factories run in order, and their order also
 * decides which part keeps a disputed name and which wrapper ends up outermost. The shipped parts
 * are built from fake services, so that their log lines, scrubbing and stopping can be observed. A
 * last table covers when a provider is offered.
 */
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test, vi } from 'vitest';
import type { WorkingCopies } from '../../../../src/main/local/office/working-copies.ts';
import {
  applicationParts,
  type PartServices,
} from '../../../../src/main/local/parts/application-parts.ts';
import {
  makeParts,
  partFolders,
  wrapLauncherWithParts,
} from '../../../../src/main/local/parts/make-parts.ts';
import { isPartName, type PartSetup, partChannel } from '../../../../src/main/local/parts/part.ts';
import { partKeyHandout } from '../../../../src/main/local/parts/part-keys.ts';
import { providerOffer } from '../../../../src/main/local/parts/provider-offers.ts';
import type { ProcessLauncher } from '../../../../src/main/local/programs/process-launcher.ts';

const noSetup = () => ({}) as PartSetup;

describe('the key handout', () => {
  test('gives only keys kept for parts, only while open, and wipes them', () => {
    const installationKey = new Uint8Array(32).fill(5);
    const { deriveKey, close } = partKeyHandout(installationKey);
    const [mail, files] = [deriveKey('mailConnections'), deriveKey('fileConnections')];
    expect(mail).not.toEqual(files);
    // @ts-expect-error a purpose that parts may not have
    expect(() => deriveKey('database')).toThrow('A part may derive only a key kept for parts.');
    close();
    // Closing wipes the very arrays that were handed out, so a part has to finish using its key
    // while it is being made and cannot keep the array for later.
    expect([...mail, ...files].some(byte => byte !== 0)).toBe(false);
    expect(() => deriveKey('mailConnections')).toThrow('A part takes its key while it is made.');
  });

  test('refuses a wiped installation key', () => {
    const { deriveKey } = partKeyHandout(new Uint8Array(32));
    expect(() => deriveKey('mailConnections')).toThrow('no longer open');
  });
});

test('names are plain', () => {
  // Forty-one characters are the longest name accepted; one more is refused, as are a leading
  // digit and a capital letter.
  expect(['cloud-files', 'a'.repeat(41)].every(isPartName)).toBe(true);
  expect(['a'.repeat(42), '1a', 'aB', '', null].some(isPartName)).toBe(false);
  expect(partChannel('sagemoor-window', 'statement')).toBe(
    'kelvora-local-part:sagemoor-window:statement',
  );
  // The prefix with its colon has 19 characters, 'mail' and the second colon add 5, and the call
  // name 61, which makes 85. A call name of 62 is refused below.
  expect(partChannel('mail', 'a'.repeat(61))).toHaveLength(85);
  for (const [part, call] of [
    ['Mail', 'x'],
    ['mail', 'Open'],
    ['mail', 'a'.repeat(62)],
  ] as const) {
    expect(() => partChannel(part, call)).toThrow('plain call name');
  }
});

describe('making the parts', () => {
  const named = (name: string) => () => ({ name });
  const broken = () => {
    throw new Error('broken');
  };

  test('fails on a repeated name, or leaves out by place what cannot be made', () => {
    const factories = [named('a'), broken, named('a'), named('b')];
    expect(() => makeParts([named('a'), named('a')], noSetup)).toThrow('distinct plain name');
    const leaveOut = vi.fn();
    expect(makeParts(factories, noSetup, leaveOut)).toEqual([{ name: 'a' }, { name: 'b' }]);
    // Places count from one: the broken factory is second and the repeated name third. The first
    // 'a' stays, and 'b' is still made after both failures. Without the callback, as in the call
    // above, the repeated name throws instead.
    expect(leaveOut.mock.calls.map(([place]) => place)).toEqual([2, 3]);
  });

  test('the last part wraps outermost', () => {
    // Launching would throw, so the test also shows that wrapping alone starts nothing.
    const inner: ProcessLauncher = { kind: 'base', launch: broken };
    const wraps = (name: string) => ({
      name,
      wrapLauncher: (launcher: ProcessLauncher) => ({
        ...launcher,
        kind: `${launcher.kind}+${name}`,
      }),
    });
    // With nothing to wrap, the same object comes back and not a copy.
    expect(wrapLauncherWithParts(inner, [{ name: 'x' }])).toBe(inner);
    // 'base' becomes 'base+a', x adds nothing, and b then wraps that result. A launch would
    // therefore reach b first and the base launcher last.
    expect(wrapLauncherWithParts(inner, [wraps('a'), { name: 'x' }, wraps('b')]).kind).toBe(
      'base+a+b',
    );
  });

  test('a part folder is only for this user', () => {
    const root = mkdtempSync(join(tmpdir(), 'parts-'));
    try {
      // The 'parts' folder does not exist yet, so asking for a part's folder has to create both
      // levels.
      const folderFor = partFolders(join(root, 'parts'));
      expect(statSync(folderFor('mail')).mode & 0o777).toBe(0o700);
      expect(() => folderFor('../mail')).toThrow('A part folder needs a plain part name.');
    } finally {
      rmSync(root, { recursive: true });
    }
  });
});

describe('the shipped parts', () => {
  function made(filesStop: () => Promise<void>) {
    const log = vi.fn();
    const stopCopies = vi.fn();
    const services: PartServices = {
      // Logs while it is being made, so both lines can be checked as soon as the parts exist. A
      // count of zero is still written out, as 'count=0'.
      createMailPart(setup) {
        setup.log({ event: 'connect-completed', provider: 'google', count: 0 });
        setup.log({ event: 'renewal-succeeded', code: '', ms: 412 });
        return { name: 'mail' };
      },
      createFilesPart: () => ({ name: 'cloud-files', stop: filesStop }),
      localWorkingCopies: () => ({ stop: stopCopies }) as Partial<WorkingCopies> as WorkingCopies,
      sagemoorWindowPart: () => ({ name: 'sagemoor-window' }),
    };
    // Holds just the members that these parts need here; the cast by way of unknown stands for the
    // rest.
    const setup = {
      folderFor: (name: string) => `/parts/${name}`,
      deriveKey: () => new Uint8Array(32),
      workingCopyRoot: '/copies',
      log,
    } as unknown as PartSetup;
    return { parts: makeParts(applicationParts(services), () => setup), log, stopCopies };
  }

  test('are made in order, log their events and scrub their secrets', () => {
    const { parts, log } = made(async () => {});
    expect(parts.map(({ name }) => name)).toEqual(['mail', 'cloud-files', 'sagemoor-window']);
    expect(log).toHaveBeenCalledWith('mail connect-completed google count=0');
    // The scrubbing belongs to the cloud files part, second in the order checked above.
    expect(parts[1]?.scrubOutputLine?.('Bearer abcdefghijklmnop')).not.toContain('abcdef');
    expect(log).toHaveBeenCalledWith('mail renewal-succeeded ms=412');
  });

  test('the working copies stop even when the cloud files do not', async () => {
    const { parts, stopCopies } = made(() => Promise.reject(new Error('stuck')));
    // The failure has to reach the caller as well: stopping the copies must not swallow the
    // rejection.
    await expect(parts[1]?.stop?.()).rejects.toThrow('stuck');
    expect(stopCopies).toHaveBeenCalledOnce();
  });
});

test.each([
  ['linux', 'id', true, { offered: false, reason: 'not-on-this-platform' }],
  ['win32', '', true, { offered: false, reason: 'not-registered' }],
  ['win32', 'id', false, { offered: false, reason: 'switched-off' }],
  ['darwin', 'id', true, { offered: true }],
])('an offer on %s with client "%s", switched on: %s', (platform, clientId, offered, offer) => {
  // Each refused row has a single thing against it, so the table does not settle which reason is
  // given when several apply.
  expect(providerOffer({ clientId, offered }, platform)).toEqual(offer);
});
