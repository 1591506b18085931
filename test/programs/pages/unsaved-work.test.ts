/*
 * Checks when a page may close, and what its person is asked before. The helper page() wires real
 * notes, files and tasks to an invented workspace, and catches the handlers that guardUnsavedWork
 * registers, so that a test can call them as the shell would. While the workspace is away every
 * attempt to keep something fails, and the check has to wait, ask or give way. Time passes only
 * when a test advances the clock, so an answer is awaited after the clock has moved far enough.
 */
import { expect, it, vi } from 'vitest';
import { type KeptFile, keptFiles } from '../../../programs/pages/app/files/kept-files.ts';
import { deletedNotes } from '../../../programs/pages/app/notes/deleted-notes.ts';
import { notesDesk } from '../../../programs/pages/app/notes/notes-desk.ts';
import { unkeptNotes } from '../../../programs/pages/app/notes/unkept-notes.ts';
import type { WorkGuardMode } from '../../../src/shared/contracts/page-bridge/shell-families.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { memoryStorage } from '../../support/memory-storage.ts';
import { playedTasks } from '../../support/played-tasks.ts';

vi.stubGlobal('document', { documentElement: { lang: 'en' } });
/**
 * Static imports are evaluated before the first statement of a module, so this one is loaded
 * dynamically, after the stub for document is in place.
 */
const { guardUnsavedWork } = await import('../../../programs/pages/app/unsaved-work.ts');

/** A page whose workspace keeps nothing while it is away, and whose person gives these answers. */
function page(...answers: readonly string[]) {
  const clock = manualClock();
  const workspace = { isAway: false, kept: new Map<string, unknown>() };
  // Notes and files both end up here, so one switch makes the two fail together and succeed
  // together.
  const keep = async (id: string, content: unknown) => {
    if (workspace.isAway) throw new Error('away');
    workspace.kept.set(id, content);
    return 1;
  };
  const notes = notesDesk({
    keep,
    read: async () => ({ notes: [], more: false }),
    unkept: unkeptNotes(memoryStorage()),
    deleted: deletedNotes({
      storage: memoryStorage(),
      others: { postMessage() {}, onmessage: null },
      files: { read: async () => null, write: async () => {} },
      clock,
    }),
    typing: { has: () => false, keep: async () => {} },
    clock,
  });
  // The name is kept under a key of its own, apart from the content, so finding it shows that the
  // file was also listed.
  const keepFile = async (file: KeptFile) => void (await keep(`name of ${file.id}`, file.name));
  const workspaceFiles = {
    read: async () => null,
    bring: async (id: string, content: Blob) => void (await keep(id, await content.text())),
    remove: async () => {},
  };
  const listed = {
    follow() {},
    followOutside() {},
    add: keepFile,
    remove: async () => {},
    askOutside: async () => {},
    addressOf: () => '',
    readPart: async () => new Uint8Array(),
  };
  const tasks = playedTasks(clock).page().tasks;
  const files = keptFiles({ files: workspaceFiles, listed, tasks, clock });
  const asked: string[] = [];
  const dirtied = vi.fn();
  const stopRecording = vi.fn(async () => {});
  // Placeholders until the guard registers its handlers below; the returned object calls through
  // them, so it reaches whatever was registered last.
  let check: (mode: WorkGuardMode) => unknown = () => {};
  let cancel = () => {};
  const withdrawn = vi.fn();
  const answer = [...answers];
  guardUnsavedWork({
    guard: {
      onWorkGuardCheck(handler) {
        check = handler;
        return () => {};
      },
      onWorkGuardCancelled(handler) {
        cancel = handler;
        return () => {};
      },
      notifyWorkDirtied: dirtied,
    },
    idleLock: undefined,
    notes,
    recorder: { state: () => ({ is: 'idle' }), stop: stopRecording },
    tasks,
    tabs: { mayClose: async () => true, reopenDocuments: () => {} },
    // Gives the prepared answers in turn. Once they are used up, the question's own fallback
    // decides; without one the promise never settles, like a person who does not react, and the
    // check can go on only because the work got finished.
    ask(question) {
      asked.push(question.message);
      const given = answer.shift();
      return given === undefined ? (question.otherwise ?? new Promise(() => {})) : (given as never);
    },
    withdrawQuestion: withdrawn,
    clock,
  });
  return {
    clock,
    workspace,
    notes,
    files,
    tasks,
    asked,
    dirtied,
    stopRecording,
    withdrawn,
    check: (mode: WorkGuardMode) => check(mode),
    cancel: () => cancel(),
  };
}

it('a lock waits until notes and files are kept, and asks nobody', async () => {
  const { clock, workspace, notes, files, asked, check } = page();
  await clock.advance(0);
  workspace.isAway = true;
  notes.write(notes.add(), 'half a thought');
  void files.add('one', new Blob(['1']));
  const ended = vi.fn();
  void Promise.resolve(check('unattended')).then(ended);
  await clock.advance(10_000);
  // Ten seconds of failed attempts must not end the check: unattended, nobody is there to decide
  // that the work may be lost.
  expect(ended).not.toHaveBeenCalled();
  workspace.isAway = false;
  await clock.advance(4_000);
  expect(ended).toHaveBeenCalledWith(true);
  expect([...workspace.kept.values()]).toContain('half a thought');
  expect([...workspace.kept.values()]).toContain('one');
  expect(asked).toEqual([]);
});

it('a note goes into the workspace, and nobody is asked about it', async () => {
  const { clock, workspace, notes, asked, check } = page();
  await clock.advance(0);
  notes.write(notes.add(), 'half a thought');
  const answer = check('interactive');
  await clock.advance(1_000);
  expect(await answer).toBe(true);
  expect([[...workspace.kept.values()], asked]).toEqual([['half a thought'], []]);
});

it('who leaves without what cannot be kept is asked once', async () => {
  const { clock, workspace, notes, asked, dirtied, check } = page('leave');
  workspace.isAway = true;
  notes.add();
  // Forgets what was reported up to here, so that the count at the end covers only the check and
  // the later attempts.
  dirtied.mockClear();
  const answer = check('interactive');
  await clock.advance(3_000);
  expect(await answer).toBe(true);
  // The page goes on trying, which is no new work.
  await clock.advance(10_000);
  expect([asked.length, dirtied.mock.calls.length]).toEqual([1, 0]);
});

it('only its own question goes when the quit is called off', async () => {
  // No answer is prepared, so the question stays open until it is withdrawn.
  const { clock, workspace, notes, check, cancel, withdrawn } = page();
  workspace.isAway = true;
  notes.add();
  const answer = check('interactive');
  await clock.advance(3_000);
  cancel();
  expect(withdrawn).toHaveBeenCalledTimes(1);
  workspace.isAway = false;
  await clock.advance(2_000);
  // The workspace is back and the note is kept, so the check comes to its end although nobody
  // answered.
  await answer;
  // By now another one may be open.
  cancel();
  // The check is over and has no question any more, so a second call must leave alone whatever is
  // being asked by then.
  expect(withdrawn).toHaveBeenCalledTimes(1);
});

it('the question goes away once all is kept after all', async () => {
  const { clock, workspace, notes, asked, check } = page();
  workspace.isAway = true;
  notes.add();
  const answer = check('interactive');
  await clock.advance(3_000);
  // The question has to be open before the workspace comes back, or the test would show only that
  // the note was kept in time.
  expect(asked.length).toBe(1);
  workspace.isAway = false;
  await clock.advance(2_000);
  expect(await answer).toBe(true);
});

it('names what is not finished, and goes on by itself once it is', async () => {
  const { clock, tasks, asked, dirtied, check } = page();
  let end = () => {};
  // The promise stays pending until the test calls end(), which holds the copy in the middle with
  // Letter done and two files to go.
  void tasks.during('copy', ['Letter', 'Film', 'Plan'], ({ left }) => {
    left(['Film', 'Plan']);
    return new Promise<void>(resolve => (end = resolve));
  });
  // Reporting what is left is no new work, so beginning the task is the only thing that counts.
  expect(dirtied).toHaveBeenCalledTimes(1);
  const answer = check('interactive');
  await clock.advance(500);
  // Between the names only signs may stand and no letters, so Letter, which is already copied,
  // cannot slip in.
  expect(asked).toEqual([expect.stringMatching(/^Not finished yet: \W*Film\W*Plan\W*$/)]);
  end();
  await clock.advance(100);
  expect(await answer).toBe(true);
});

it('who stays for what is not finished goes on recording', async () => {
  const { clock, tasks, asked, stopRecording, check } = page('stay', 'leave');
  const recording = tasks.begin('recording', ['Meeting']);
  // Stopping the recorder has to end the recording's task too, since otherwise Meeting would still
  // be running after the person chose to leave.
  stopRecording.mockImplementation(async () => recording.end());
  tasks.begin('copy', ['Film']);
  const stays = check('interactive');
  await clock.advance(2_000);
  expect([await stays, asked]).toEqual([false, [expect.stringMatching(/Film/)]]);
  // A recording can be stopped on leaving, so the question names only the copy.
  expect(asked[0]).not.toMatch('Meeting');
  // The recorder may be stopped only after the person has chosen to leave; stopping it before the
  // question would cost a recording even when the answer is to stay.
  expect(stopRecording).not.toHaveBeenCalled();
  const leaves = check('interactive');
  await clock.advance(4_000);
  expect([await leaves, asked.length]).toEqual([true, 2]);
  expect(stopRecording).toHaveBeenCalled();
});
