/*
 * Runs the removal of a workspace on real folders under a temporary root and checks what is left.
 * The first stage marks the profile with a ticket file and deletes the data; the second takes the
 * ticket's text from its input, waits for the first process to end and deletes the profile. Each
 * test starts with a profile that holds a link to a folder outside, and after each test the file
 * behind that link must be unchanged, so every test also checks that no deletion or write went
 * through the link.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { PassThrough } from 'node:stream';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import {
  beginRemovalFinishingMode,
  readHandover,
} from '../../../../src/main/local/removal/finishing-mode.ts';
import { lazyComputerPlaces } from '../../../../src/main/local/removal/local-removal-places.ts';
import {
  finishWorkspaceRemoval,
  removeInstallationScope,
  removeWorkspaceStageOne,
  sameRemovalWord,
} from '../../../../src/main/local/removal/local-workspace-removal.ts';
import {
  REMOVAL_TICKET_FILE,
  removalHandover,
  removalTicketLeft,
  writeRemovalTicket,
} from '../../../../src/main/local/removal/removal-ticket.ts';
import { removeTreeNoFollow } from '../../../../src/main/local/removal/remove-tree.ts';

const NOW = 1_700_000_000_000;
const PID = 4242;
let base = '';
let profile = '';
let outside = '';
/**
 * `getPath` answers with `base` whatever it is asked for, so the one profile that may be removed
 * lies inside the test's own folder.
 */
const places = () => lazyComputerPlaces({ platform: 'linux', getPath: () => base });

beforeEach(() => {
  const root = mkdtempSync(join(tmpdir(), 'removal-'));
  base = join(root, 'data');
  outside = join(root, 'outside');
  profile = join(base, 'Kelvora', 'vimra-local');
  for (const folder of ['local/vault', 'local/files/deep/er', 'logs']) {
    mkdirSync(join(profile, folder), { recursive: true });
  }
  mkdirSync(outside);
  writeFileSync(join(outside, 'precious'), 'x');
  writeFileSync(join(profile, 'local/vault/key'), 'x');
  writeFileSync(join(profile, 'local-shell.json'), '{}');
  // Lies deep in the tree, so a deletion that walks down and follows links would reach `precious`.
  symlinkSync(outside, join(profile, 'local/files/deep/link'));
});
afterEach(() => {
  expect(readFileSync(join(outside, 'precious'), 'utf8')).toBe('x');
  // The parent of `base` is the temporary root, which holds `outside` as well. The check above has
  // to come before it is deleted.
  rmSync(dirname(base), { recursive: true });
});

/**
 * The key stands for the workspace data: while it is there, a refused or waiting removal has
 * deleted nothing of it.
 */
const keyIsThere = () => existsSync(join(profile, 'local/vault/key'));

/**
 * Runs the second stage with a clock that only its own sleeps move, so its waiting takes no real
 * time. Unless a test changes it, the first process has already ended and the input is empty,
 * which is refused.
 */
const finish = (changes: Partial<Parameters<typeof finishWorkspaceRemoval>[0]>) => {
  let now = NOW;
  return finishWorkspaceRemoval({
    stdin: '',
    profile,
    places: places(),
    now: () => now,
    processAlive: () => false,
    sleep: async ms => {
      now += ms;
    },
    ...changes,
  });
};

const stageOne = (ports: Partial<Parameters<typeof removeWorkspaceStageOne>[0]['ports']> = {}) =>
  removeWorkspaceStageOne({
    profile,
    places: places(),
    appName: 'Kelvora',
    ports: {
      // This request fails by default, and the first stage has to get through all the same: a
      // computer without a network can still remove its workspace.
      removeThisComputer: async () => {
        throw new Error('offline');
      },
      stopProcesses: async () => {},
      closeWindows: () => {},
      ...ports,
    },
  });

describe('removing the workspace', () => {
  it('goes through both stages and never through a link', async () => {
    const steps: string[] = [];
    // Notes whether the key still exists at the moment of the call. `stop true` and `windows true`
    // therefore prove that both steps come before the deletion.
    const step = (name: string) => async () => {
      steps.push(`${name} ${keyIsThere()}`);
    };
    await stageOne({ stopProcesses: step('stop'), closeWindows: step('windows') });
    expect(steps).toEqual(['stop true', 'windows true']);
    expect(readdirSync(profile).sort()).toEqual(['local-shell.json', 'logs', REMOVAL_TICKET_FILE]);
    // A ticket of known process and time takes the place of the one from the first stage, so that
    // the test has its text to hand over.
    const stdin = removalHandover(writeRemovalTicket(profile, PID, NOW), PID);
    expect(await finish({ stdin })).toBe(0);
    expect(readdirSync(dirname(profile))).toEqual([]);
  });

  it('marks itself before the first deletion, so that a crash is no lost key', async () => {
    // A file where the data folder belongs ends the deletions right after the mark.
    rmSync(join(profile, 'local'), { recursive: true });
    writeFileSync(join(profile, 'local'), 'x');
    await expect(stageOne()).rejects.toThrow('ENOTDIR');
    expect(removalTicketLeft(profile)).toBe(true);
  });

  it('waits for the first process, but not for ever', async () => {
    const stdin = removalHandover(writeRemovalTicket(profile, PID, NOW), PID);
    // The process never ends, so the sleeps run up to the limit. Code 3 tells of this, and the
    // data stays.
    expect(await finish({ stdin, processAlive: () => true })).toBe(3);
    expect(keyIsThere()).toBe(true);
  });

  it('takes a ticket once, from its own process, in its time', async () => {
    const ticket = writeRemovalTicket(profile, PID, NOW);
    const good = removalHandover(ticket, PID);
    // Empty input, process number 0, a changed ticket and an extra field are refused with 4, and
    // none of them uses the ticket up: its file is still in place after each.
    for (const stdin of [
      '',
      removalHandover(ticket, 0),
      removalHandover(ticket.replace(/.$/, 'A'), PID),
      good.replace('}', ',"more":1}'),
    ]) {
      expect(await finish({ stdin })).toBe(4);
      expect(readFileSync(join(profile, REMOVAL_TICKET_FILE), 'utf8')).toContain('sha256');
    }
    // The right ticket from the wrong process does use it up, so even the good handover after it
    // is refused.
    expect(await finish({ stdin: removalHandover(ticket, PID + 1) })).toBe(4);
    expect(await finish({ stdin: good })).toBe(4);
    // The ticket is 120001 ms old when `finish` begins. Text and process are right, and its age
    // alone has it refused.
    const late = removalHandover(writeRemovalTicket(profile, PID, NOW - 120_001), PID);
    expect(await finish({ stdin: late })).toBe(4);
    // A ticket that was refused still leaves its trace in the profile, while the key has not been
    // touched.
    expect(removalTicketLeft(profile)).toBe(true);
    expect(keyIsThere()).toBe(true);
  });

  // Each case returns the path to try. In the two link cases the real folder moves to `outside`
  // and a link takes its place, so the path reads right but leads elsewhere.
  it.each([
    ['another folder', () => outside],
    [
      'a profile behind a link',
      () => {
        renameSync(profile, join(outside, 'vimra-local'));
        symlinkSync(join(outside, 'vimra-local'), profile);
        return profile;
      },
    ],
    [
      'a profile whose parent is a link',
      () => {
        renameSync(dirname(profile), join(outside, 'Kelvora'));
        symlinkSync(join(outside, 'Kelvora'), dirname(profile));
        return profile;
      },
    ],
  ])('refuses %s', async (_, arrange) => {
    const folder = arrange();
    await expect(removeInstallationScope(folder, places())).rejects.toThrow(
      'LOCAL_REMOVAL_REFUSED',
    );
    // This look follows links, so it finds the key at its new place too.
    expect(keyIsThere()).toBe(true);
  });

  it('deletes an installation that never opened and keeps the settings', async () => {
    await removeInstallationScope(profile, places());
    // The second call finds the data already gone and must not fail, so a removal can be repeated.
    await removeInstallationScope(profile, places());
    expect(readdirSync(join(profile, 'local'))).toEqual([]);
    expect(readdirSync(profile).sort()).toEqual(['local', 'local-shell.json', 'logs']);
  });

  it('writes its ticket through no link', () => {
    symlinkSync(join(outside, 'precious'), join(profile, REMOVAL_TICKET_FILE));
    writeRemovalTicket(profile, PID, NOW);
    // The path gives back the process number while `precious` keeps its `x`, so the link was
    // replaced and not written through.
    expect(readFileSync(join(profile, REMOVAL_TICKET_FILE), 'utf8')).toContain(String(PID));
  });

  it('deletes only what lies strictly inside', async () => {
    // The second argument is the boundary. The boundary itself and a folder beside it are refused,
    // while a missing path inside it counts as done.
    await expect(removeTreeNoFollow(profile, profile)).rejects.toThrow('LOCAL_REMOVAL_REFUSED');
    await expect(removeTreeNoFollow(outside, profile)).rejects.toThrow('LOCAL_REMOVAL_REFUSED');
    await removeTreeNoFollow(join(profile, 'missing'), profile);
  });
});

describe('the process that finishes a removal', () => {
  it('works outside the profile and cleans up after itself', async () => {
    const temporaryRoot = join(dirname(base), 'temporary');
    mkdirSync(temporaryRoot);
    // Real time, because this mode is given no clock of its own and the ticket must not look old.
    const stdin = removalHandover(writeRemovalTicket(profile, PID, Date.now()), PID);
    const folders: string[] = [];
    const codes: number[] = [];
    await beginRemovalFinishingMode({
      places: places(),
      temporaryRoot,
      setUserData: folder => void folders.push(folder),
      readStdin: async () => stdin,
      exit: code => void codes.push(code),
      processAlive: () => false,
    });
    expect(codes).toEqual([0]);
    // The user data moves under the temporary root, away from the profile that is being deleted,
    // and this folder has to be gone at the end too.
    expect(folders[0]).toContain(temporaryRoot);
    expect(readdirSync(temporaryRoot)).toEqual([]);
    expect(existsSync(profile)).toBe(false);
  });

  // Text that is too long is dropped whole and not cut, so a piece of it never passes for a
  // handover.
  it.each([
    ['a short text', 'abc', 'abc'],
    ['too much', 'x'.repeat(1025), ''],
  ])('reads %s', async (_, given, text) => {
    const stream = new PassThrough();
    stream.end(given);
    expect(await readHandover(stream)).toBe(text);
  });

  // The stream neither sends nor ends, so only the time limit can finish the reading.
  it('does not wait for ever for its input', async () =>
    expect(await readHandover(new PassThrough(), 10, 5)).toBe(''));
});

// Capitals, a space at the end and the invisible right-to-left mark U+200F make no difference. An
// empty word matches nothing, not even empty input, so a word that is missing cannot confirm a
// removal.
it.each([
  ['DELETE ', 'delete', true],
  ['\u200Fמחיקה', 'מחיקה', true],
  ['deleted', 'delete', false],
  ['', '', false],
  [null, 'delete', false],
])('compares the typed word %j with %j', (typed, word, same) =>
  expect(sameRemovalWord(typed, word)).toBe(same),
);
