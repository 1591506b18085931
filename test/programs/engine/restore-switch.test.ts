/*
 * Checks that a decided restore ends in one of two states, all new or all old, wherever the switch
 * is interrupted. A fixture writes one word into the old and the restored folders and commits the
 * restore. The tests then break the switch off by throwing from its step callback, call it again
 * as a later start would, and read the words back. The state returned by each call tells whether a
 * switch was completed, abandoned or not there.
 */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { deleteDiscarded } from '../../../programs/engine/workspace/discarded.ts';
import {
  commitRestore,
  completeSwitch,
  restoredFolders,
  switchToRestored,
} from '../../../programs/engine/workspace/restore-switch.ts';
import { inspectLocalWorkspace } from '../../../programs/engine/workspace/workspace-folders.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';
import { workspaceIn } from './workspace-fixture.ts';

/** A workspace whose two folders say "old", with a decided restore that says "new". */
async function decided() {
  const folder = await temporaryFolder();
  const roots = workspaceIn(folder);
  const restored = restoredFolders(roots);
  const put = async (path: string, word: string) => {
    await mkdir(path, { recursive: true });
    await writeFile(join(path, 'word'), word);
  };
  await put(join(roots.root, 'database'), 'old');
  await put(roots.fileStoreRoot, 'old');
  await put(restored.database, 'new');
  await put(restored.files, 'new');
  // The decision comes last, when both restored folders are already filled.
  await commitRestore(roots);
  return {
    roots,
    restored,
    async words() {
      // Discarded folders go first, so the two listings below prove that neither the switch nor
      // its undoing leaves anything else behind.
      await deleteDiscarded(roots.root);
      expect((await readdir(folder)).sort()).toEqual(['engine', 'files']);
      expect(await readdir(roots.root)).toEqual(['database']);
      const read = (path: string) => readFile(join(path, 'word'), 'utf8');
      return [await read(join(roots.root, 'database')), await read(roots.fileStoreRoot)];
    },
  };
}

describe('the switch to a restored workspace', () => {
  it.each(['store-set-aside', 'store-placed', 'pointer-moved', 'previous-removed'])(
    'carries on when it was broken off at "%s"',
    async last => {
      const { roots, words } = await decided();
      const broken = completeSwitch(roots, step => {
        // Throwing from the callback stops the switch at exactly this step, with the work of the
        // later steps still to be done.
        if (step === last) throw new Error('the power went out');
      });
      await expect(broken).rejects.toThrow('the power went out');
      expect(inspectLocalWorkspace(roots).switchPending).toBe(true);
      // Every start makes the folder anew where it is missing.
      await mkdir(roots.fileStoreRoot, { recursive: true });
      expect(await completeSwitch(roots, () => {})).toEqual({
        state: 'completed',
        previousStoreKept: false,
      });
      expect(await words()).toEqual(['new', 'new']);
      // The completed switch was reported by the call before, so this one finds nothing pending.
      expect((await completeSwitch(roots, () => {})).state).toBe('none');
    },
  );

  it('is told once more when nobody may have heard of its end', async () => {
    const { roots } = await decided();
    await switchToRestored(roots, () => {});
    expect(inspectLocalWorkspace(roots).switchPending).toBe(false);
    // No switch is pending any more, yet its completion is reported to one further call before the
    // answer becomes `none`.
    expect((await completeSwitch(roots, () => {})).state).toBe('completed');
    expect((await completeSwitch(roots, () => {})).state).toBe('none');
  });

  it.each(['database', 'files'] as const)('is undone when the restored %s are gone', async gone => {
    const { roots, restored, words } = await decided();
    // Throws at whichever step is reported first, so the switch has begun but is not finished.
    const broken = completeSwitch(roots, () => {
      throw new Error('the power went out');
    });
    await expect(broken).rejects.toThrow();
    // With one of the two restored folders gone the switch cannot be completed, and both old
    // folders must come back, not just the one whose replacement is missing.
    await rm(restored[gone], { recursive: true });
    expect((await completeSwitch(roots, () => {})).state).toBe('abandoned');
    expect(await words()).toEqual(['old', 'old']);
  });
});
