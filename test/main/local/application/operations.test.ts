/*
 * Exercises single operations of the application core with stubs in place of the workspace, the
 * vault and the running programs. Tests fill `core.made` or the store by hand, call an operation,
 * and read its result from the store and its side effects from a list of notes in order. Covered
 * are the ordered stop, the course of a restore and the choice of language. Time is manual, so a
 * limit of seconds can be tested exactly.
 */
import { describe, expect, it } from 'vitest';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import {
  applicationCore,
  type Workspace,
} from '../../../../src/main/local/application/application-core.ts';
import type { ApplicationOptions } from '../../../../src/main/local/application/application-options.ts';
import { createFirstRestoreFlow } from '../../../../src/main/local/application/first-restore-flow.ts';
import { backupOperations } from '../../../../src/main/local/application/operations/backup-operations.ts';
import { languageChoice } from '../../../../src/main/local/application/operations/language-choice.ts';
import { stopInOrder } from '../../../../src/main/local/application/run/ordered-stop.ts';
import { runningParts } from '../../../../src/main/local/application/workspace/running-parts.ts';
import type { OperationEvent } from '../../../../src/main/local/backup/operation-events.ts';
import type { OperationRequest } from '../../../../src/main/local/backup/operation-results.ts';
import {
  mainWindowShouldShow,
  viewFor,
} from '../../../../src/main/local/cards/local-window-view.ts';
import type { LocalFront } from '../../../../src/main/local/front/local-front.ts';
import type { InstallationVault } from '../../../../src/main/local/vault/installation/open-vault.ts';
import { accessSnapshot } from '../../../support/application-state.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { applicationOptions } from './application-options.ts';

/**
 * `changes` comes after the clock and log, so a test could replace these too, but the returned
 * `clock` and `log` would then no longer be the ones in use.
 */
function make(changes: Partial<ApplicationOptions> = {}) {
  const log: string[] = [];
  const clock = manualClock();
  const options = applicationOptions({ clock, log: line => log.push(line), ...changes });
  return { core: applicationCore(options, () => false), clock, log };
}

it('a stop goes on past what hangs or fails, and wipes the secrets last', async () => {
  const seen: string[] = [];
  const noted = (name: string) => async () => void seen.push(name);
  // A promise that never settles, so that the time limit alone can end this step.
  const hangs = () => new Promise<void>(() => {});
  const front = { close: noted('front') } as unknown as LocalFront;
  const { core, clock, log } = make({ prepared: { front } });
  // Filled with a value other than zero, so that the zeros checked at the end can come from the
  // wipe alone.
  const requestSecret = new Uint8Array(32).fill(7);
  // Sets up one failure of each kind: `access.stop` rejects and the part `last` hangs. The other
  // steps note their names.
  Object.assign(core.made, {
    requestSecret,
    installation: { dispose: noted('vault') } as unknown as InstallationVault,
    access: { stop: () => Promise.reject(new Error('broken')) } as unknown as LocalWorkspaceAccess,
    workspace: {
      parts: [
        { name: 'first', stop: noted('first') },
        { name: 'last', stop: hangs },
      ],
      client: { stop: noted('account') },
      processes: { stop: noted('processes') },
      release: () => seen.push('release'),
      logFinalCounters: () => seen.push('counters'),
    } as unknown as Workspace,
  });
  const stopped = stopInOrder(core, {
    parts: runningParts(core),
    stopSignIn: () => seen.push('sign-in'),
    started: async () => {},
  });
  // Parts stop in reverse order, so `first` waits for the hanging `last`. One millisecond short of
  // the 5 seconds nothing has been noted; at 5,000 the stop moves on to `first` and the remaining
  // steps.
  await clock.advance(4_999);
  expect(seen).toEqual([]);
  await clock.advance(1);
  await stopped;
  // The vault comes after the front and the processes, which may still need it until they have
  // ended.
  expect(seen.join(' ')).toBe('first sign-in release account counters front processes vault');
  // The bytes are overwritten in place: the test holds the same array that was put into
  // `core.made`.
  expect(requestSecret.every(byte => byte === 0)).toBe(true);
  expect(log).toEqual([
    'the stop: the part last did not end within 5 s; the stop goes on: LOCAL_STOP_STEP_LATE',
    expect.stringMatching(/^the stop took 5000 ms \(the part last 5000 ms, the part first 0 ms, /),
    'stopped',
  ]);
});

describe('a restore', () => {
  // Opens a workspace whose backup does what `restore` says. With `pagesStay` the question about
  // the pages is answered with null, meaning that they stay open; otherwise the answer is a
  // function that closes them.
  function open(restore: (request: OperationRequest) => Promise<unknown>, pagesStay = false) {
    const seen: string[] = [];
    const closePages = async () => void seen.push('pages closed');
    const hooks = { askToClosePages: async () => (pagesStay ? null : closePages) };
    const { core, log } = make({ hooks });
    const { store, made } = core;
    made.workspace = { backups: { restore } } as unknown as Workspace;
    store.set({
      phase: 'workspace',
      access: accessSnapshot(),
      supervisor: { phase: 'running', failure: null },
    });
    // The lock notes which operation is in the store at that moment, so a note of `locked,
    // restore` proves that the restore had not yet been cleared.
    const operations = backupOperations(
      core,
      async () => void seen.push(`locked, ${store.current().operation?.kind}`),
      createFirstRestoreFlow(core),
    );
    return { store, seen, log, operations };
  }

  it('locks the workspace before it is over', async () => {
    const { store, seen, operations } = open(async () => ({ ok: true }));
    await operations.restore('/archive');
    expect(seen).toEqual(['pages closed', 'locked, restore']);
    // Cleared by the end, although the note above shows it was still set during the lock.
    expect(store.current().operation).toBeNull();
    expect(store.current().result).toEqual({ kind: 'restore', ok: true, code: null });
  });

  it('can be cancelled until it is decided', async () => {
    let request: OperationRequest | undefined;
    let end = (_: unknown) => {};
    const { store, operations } = open(asked => {
      request = asked;
      // Keeps the restore pending until the test calls `end`, which leaves room to send steps and
      // to cancel.
      return new Promise(resolve => (end = resolve));
    });
    const actions = () => viewFor(store.current())?.actions.includes('cancelOperation');
    const tell = (step: OperationEvent['step']) =>
      request?.onEvent?.({ operation: 'restore', step });
    // In the decided round, `switching` withdraws the cancel action, the cancel is ignored and the
    // step moves on to `updating`. In the other round the cancel aborts the signal, and the late
    // `updating` must not replace `cancelling`.
    for (const isDecided of [true, false]) {
      const restored = operations.restore('/archive');
      // The pages are asked about first, asynchronously, so the request arrives a little later
      // than the call.
      await expect.poll(() => request).toBeDefined();
      tell('reading');
      expect(actions()).toBe(true);
      if (isDecided) tell('switching');
      operations.cancelOperation();
      tell('updating');
      expect([actions(), request?.signal?.aborted]).toEqual([false, !isDecided]);
      expect(store.current().operation?.step).toBe(isDecided ? 'updating' : 'cancelling');
      // Forgotten before the next round, or the poll there would be satisfied by the old request.
      request = undefined;
      end({ ok: false, code: 'LOCAL_RESTORE_CANCELLED' });
      await restored;
    }
  });

  it('that the person gives up for a page is told as cancelled', async () => {
    const { store, seen, operations } = open(async () => ({ ok: true }), true);
    await operations.restore('/archive');
    const result = { kind: 'restore', ok: false, code: 'LOCAL_RESTORE_CANCELLED' };
    // The stub would have succeeded, so this code comes from the refused closing. The empty notes
    // show that nothing was closed or locked.
    expect([store.current().result, seen]).toEqual([result, []]);
  });

  it('that breaks ends with a code and leaves the workspace open', async () => {
    const { store, seen, operations } = open(() => Promise.reject(new Error('broken')));
    await operations.restore('/archive');
    // No lock is noted: a restore that rejects is told as failed and the person can work on.
    expect(seen).toEqual(['pages closed']);
    expect(store.current()).toMatchObject({
      operation: null,
      result: { kind: 'restore', ok: false, code: 'LOCAL_RESTORE_FAILED' },
    });
  });

  it('that is not finished closes the workspace until the next start', async () => {
    const code = 'LOCAL_RESTORE_UNFINISHED';
    const { store, operations } = open(async () => ({ ok: false, code }));
    await operations.restore('/archive');
    expect(viewFor(store.current())).toMatchObject({ screen: 'result', result: { code } });
    // Clears the result directly. The code must outlast it, so that the view changes to
    // `unavailable` instead of returning to the workspace.
    store.set({ result: null });
    expect(mainWindowShouldShow(store.current())).toBe(false);
    expect(viewFor(store.current())).toMatchObject({
      screen: 'unavailable',
      unavailableCode: code,
      actions: ['quit', 'chooseLanguage'],
    });
  });

  it('does not begin while a recovery key waits to be written down', async () => {
    const { store, seen, operations } = open(async () => ({ ok: true }));
    store.set({ recoveryKey: 'KEY' });
    const before = store.current();
    await operations.restore('/archive');
    // The whole state is compared, so a refused restore may leave neither a result nor an error,
    // and the key stays shown.
    expect([store.current(), seen]).toEqual([before, []]);
  });
});

it("the shell follows the page's language and keeps it once", async () => {
  const kept: unknown[] = [];
  // Answers from what was recorded, as real settings would: English until the first entry, Hebrew
  // after it.
  const now = () => (kept.length > 0 ? 'he' : 'en');
  const { core } = make({
    settings: {
      shellLanguage: now,
      workspaceLanguage: now,
      recordShellLanguage: async () => {},
      recordWorkspaceLanguage: async language => void kept.push(language),
    },
  });
  const { followPageLanguage } = languageChoice(core, { refresh: () => {} });
  // `en` is already in use, `fr` is not taken up, the first `he` is recorded and the second finds
  // it in place. One entry remains.
  for (const language of ['en', 'fr', 'he', 'he']) await followPageLanguage(language);
  expect([core.store.current().language, kept]).toEqual(['he', ['he']]);
});
