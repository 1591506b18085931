/*
 * Checks who is asked, and in what order, before pages are left for a quit, a close, a sign-out, a
 * backup, a restore, a reload or a lock. Two helpers stand in for the person: recording notes
 * questions and approvals in one list and lets the test answer, while staying refuses to stop
 * anything. Elsewhere the test plays the page, taking the id from the last message sent to it and
 * sending work-guard:result back. Waits run on the rig's clock, so a promise that depends on one
 * is kept unawaited until the test has advanced the time.
 */
import { expect, it } from 'vitest';
import { LEAVE } from '../../../src/main/work-guard/leave.ts';
import type { WorkGuard } from '../../../src/main/work-guard/work-guard.ts';
import { desktopShellRig } from './rig.ts';

/**
 * Builds a rig whose work guard lets everything pass apart from what the options say, so that a
 * refusal in a test comes from the question about the recording or from mayLock. The signal is
 * handed on to answer, which lets a test see a question being withdrawn.
 */
async function recording(
  answer: (signal: AbortSignal) => Promise<boolean>,
  { hasOpenEditors = false, mayLock = true } = {},
) {
  const asked: string[] = [];
  const workGuard: WorkGuard = {
    keepWork: async () => LEAVE,
    whenDone: async () => LEAVE,
    leaveAtOnce: () => LEAVE,
    quitAsksFirst() {},
    async confirmBeforeLock() {
      // The same words as for a quit: the list shows that unsaved work was asked about, not by
      // which of the two methods.
      asked.push('unsaved work');
      return mayLock;
    },
    confirmReload: async () => LEAVE,
    async confirmBeforeQuit() {
      asked.push('unsaved work');
      return true;
    },
    // Always false, so a true from the port's bringQuestionForward can come only from the question
    // about the recording.
    bringQuestionForward: () => false,
    hasOpenEditors: () => hasOpenEditors,
    closeEditors: async () => true,
    approveQuit: () => void asked.push('approved'),
    withdrawApproval() {},
  };
  const rig = await desktopShellRig({
    makeWorkGuard: () => workGuard,
    questions: {
      // The message is the kind itself, so the list reads quit or backup for each question put.
      words: kind => ({ message: kind, keep: 'Keep', stop: 'Stop' }),
      ask({ message }, signal) {
        asked.push(message);
        return answer(signal);
      },
      bringForward: () => void asked.push('forward'),
    },
  });
  const workspace = await rig.showWorkspace();
  const report = (kinds: readonly string[]) => rig.shell.idleLock.report({ kinds }, workspace.page);
  return { ...rig, asked, workspace, report };
}

/** The person goes on with all that they are asked about. */
async function staying() {
  const rig = await desktopShellRig({
    questions: {
      words: message => ({ message, keep: 'Keep', stop: 'Stop' }),
      async ask({ message }) {
        // The variable rig is read only when a question comes, after the set-up has resolved. A
        // question during the set-up would fail here, as rig would not have its value yet.
        rig.told.push(message);
        return false;
      },
      bringForward() {},
    },
  });
  return rig;
}

it('asks before a recording is cut, one question at a time', async () => {
  // Replaced by the resolver of the newest question each time one is put.
  let answer = (_stop: boolean) => {};
  const { port, asked, report, clock } = await recording(
    () => new Promise(resolve => (answer = resolve)),
  );
  // Nothing is recorded yet, so neither call asks about a recording, and the two together ask
  // about unsaved work once.
  expect([
    await port.confirmCloseOrQuit('sign-out'),
    await port.confirmCloseOrQuit('quit'),
  ]).toEqual([true, true]);
  expect(asked.splice(0)).toEqual(['unsaved work']);

  report(['screen-recorder']);
  // Left open while a second quit arrives. That one is refused at once and brings the first
  // question forward, and the direct call does so again, hence two entries of forward.
  const first = port.confirmCloseOrQuit('quit');
  expect([await port.confirmCloseOrQuit('quit'), port.bringQuestionForward()]).toEqual([
    false,
    true,
  ]);
  answer(false);
  expect([await first, port.bringQuestionForward()]).toEqual([false, false]);
  // No unsaved work in the list: once the person keeps the recording, the quit ends there and goes
  // no further.
  expect(asked.splice(0)).toEqual(['quit', 'forward', 'forward']);

  const second = port.confirmCloseOrQuit('quit');
  // Works only if the question was put synchronously by the line above; otherwise this would call
  // the resolver of the old question, and second would never settle.
  answer(true);
  // The page has its time to save what it recorded.
  await clock.advance(60_000);
  expect([await second, asked]).toEqual([true, ['quit', 'unsaved work']]);
});

it.each([
  // Also when a PIN was being typed above it.
  ['quit', true, 'interactive', false],
  // The lock that comes with it would cut the page off.
  ['sign-out', false, 'unattended', true],
] as const)('asks the page before a %s', async (kind, isBelowPin, mode, goesOn) => {
  // The page answers false in both cases. That stops the interactive quit, but not the sign-out,
  // whose unattended check only gives the page its time.
  const { port, host, openOver, showWorkspace, settle } = await desktopShellRig();
  const { page } = await showWorkspace();
  if (isBelowPin) port.holdPageForSecretEntry(openOver());
  const asked = port.confirmCloseOrQuit(kind);
  await settle();
  const [id, askedMode] = host.sentTo(page).at(-1)?.values ?? [];
  host.from(page).send('work-guard:result', id, false);
  expect([await asked, askedMode]).toEqual([goesOn, mode]);
});

// Three ways to leave. For a backup, askToClosePages first resolves to a function, or to null on a
// refusal, and only calling that function closes the pages.
it.each<[string, (rig: Awaited<ReturnType<typeof desktopShellRig>>) => unknown]>([
  ['a quit', ({ port }) => port.confirmCloseOrQuit('quit')],
  ['a backup', async ({ shell }) => (await shell.askToClosePages('backup'))?.()],
  ['a lock', ({ shell, clock }) => shell.beforeLock('idle', clock.elapsed() + 3000)],
])(
  'ends what a page has under way here before %s, and lets it keep how far that came',
  async (_, leave) => {
    let isStopped = false;
    const stopWork = () => {
      isStopped = true;
    };
    const rig = await desktopShellRig({ pageModules: () => [{ name: 'copies', stopWork }] });
    const { page } = await rig.showWorkspace();
    const lastAsked = () => rig.host.sentTo(page).at(-1)?.values ?? [];
    void leave(rig);
    await rig.settle();
    // Where the person is asked first, the work must go on until they agree, since they may still
    // stay. The lock asks nobody and skips this block.
    if (lastAsked()[1] === 'interactive') {
      expect(isStopped).toBe(false);
      rig.host.from(page).send('work-guard:result', lastAsked()[0], true);
      await rig.settle();
    }
    // The last check is unattended and comes with the work stopped and the page still there, so
    // the page can note how far the work got.
    expect([isStopped, lastAsked()[1], page.isDestroyed()]).toEqual([true, 'unattended', false]);
  },
);

type Rig = Awaited<ReturnType<typeof desktopShellRig>>;
// The boolean is what reloadInProgress must say while the question is open: true for a backup and
// a quit, false for a restore.
it.each<[string, boolean, (rig: Rig) => Promise<unknown>]>([
  ['backup', true, ({ shell }) => shell.askToClosePages('backup')],
  ['restore', false, ({ shell }) => shell.askToClosePages('restore')],
  ['quit', true, ({ port }) => port.confirmCloseOrQuit('quit')],
])('a %s says whether pages from outside come back after it', async (_, comeBack, ask) => {
  const rig = await desktopShellRig();
  const { gate, host, settle } = rig;
  const { page } = await rig.showWorkspace();
  void ask(rig);
  await settle();
  expect(gate.reloadInProgress()).toBe(comeBack);
  host.from(page).send('work-guard:result', host.sentTo(page).at(-1)?.values[0], true);
  await settle();
  // The state has to be cleared in all three cases, also where it was set during the question.
  expect(gate.reloadInProgress()).toBe(false);
});

it('asks about a recording also at a quit that the person did not begin here', async () => {
  const { pageDesktop, showWorkspace, shell, settle, told } = await staying();
  const { page } = await showWorkspace();
  shell.idleLock.report({ kinds: ['voice-memo'] }, page);
  // Goes past the port's confirmCloseOrQuit, as a quit from the system would, and must still lead
  // to the same question.
  pageDesktop.application.quit();
  await settle();
  expect([told, page.isDestroyed()]).toEqual([['quit'], false]);
});

it('asks at a quit, locked or not, before what the program itself does would end', async () => {
  const asked: string[] = [];
  const answered = () => void asked.push('answered');
  const question = { message: 'a restore runs', keep: 'Keep', stop: 'Stop' };
  const { port, pageDesktop, settle, lock } = await desktopShellRig({
    questions: {
      words: message => ({ message, keep: '', stop: '' }),
      // The signal never aborts, so the question stays valid until it is answered, and answered
      // shows that the shell reports back afterwards.
      quitBreaksOff: () => ({ question, over: new AbortController().signal, answered }),
      async ask({ message }) {
        asked.push(message);
        return false;
      },
      bringForward() {},
    },
  });
  lock();
  // The workspace is locked already, yet the question is put, since what runs belongs to the
  // program and not to a page.
  expect(await port.confirmCloseOrQuit('quit')).toBe(false);
  pageDesktop.application.quit();
  await settle();
  // One pair for the quit through the port and one for the quit of the application: the question
  // first, then the report that it was answered.
  expect(asked).toEqual([question.message, 'answered', question.message, 'answered']);
});

it('says at a quit that it loses what was typed in a page from outside, and hears of that before a lock', async () => {
  let isTyped = false;
  const lost: boolean[] = [];
  const { shell, port, clock, lock } = await desktopShellRig({
    pageModules: () => [
      {
        name: 'views',
        async beforeGoing() {
          // Stands for a module that finds out about typed text only when it is told that the
          // pages are about to go.
          isTyped = true;
        },
        losesTyped: () => isTyped,
      },
    ],
    questions: {
      words: message => ({ message, keep: '', stop: '' }),
      quitBreaksOff(losesTyped) {
        lost.push(losesTyped);
        return null;
      },
      ask: async () => false,
      bringForward() {},
    },
  });
  // No workspace is shown in this test, so the quit does not wait for a page to answer.
  await port.confirmCloseOrQuit('quit');
  await shell.beforeLock('idle', clock.elapsed() + 3000);
  lock();
  await port.confirmCloseOrQuit('quit');
  // At the first quit nothing is known to be typed. The wait before the lock runs beforeGoing, and
  // what it found must survive the lock and reach the second quit.
  expect(lost).toEqual([false, true]);
});

it('closes the pages for a backup only when the person lets the recording go', async () => {
  let stops = false;
  const { shell, asked, report, clock } = await recording(async () => stops);
  report(['screen-recorder']);
  // Null means that the pages stay. The work guard was not asked, as unsaved work appears only
  // once in the final list.
  expect(await shell.askToClosePages('backup')).toBeNull();
  stops = true;
  const answer = shell.askToClosePages('backup');
  // The page sends no outcome here, so the time it has for saving must pass before the answer
  // comes.
  await clock.advance(60_000);
  expect([typeof (await answer), asked]).toEqual([
    'function',
    ['backup', 'backup', 'unsaved work'],
  ]);
});

// The columns are the way of leaving, whether the work guard allows the lock, and the notice
// expected after the next unlock.
it.each([
  ['close', true, 'recordingSaved'],
  ['close', false, null],
  ['backup', true, null],
] as const)(
  'says that a lock ended a recording only where one did: %s, %s',
  async (kind, mayLock, notice) => {
    const rig = await recording(async () => true, { mayLock });
    rig.report(['screen-recorder']);
    const leaving = rig.port.confirmCloseOrQuit(kind);
    await rig.settle();
    // The page reports that nothing failed to save; it must come after the question was answered,
    // hence the settling before it.
    rig.shell.idleLock.outcome({ failed: 0 }, rig.workspace.page);
    await rig.clock.advance(60_000);
    // The person let the recording go in each case, so the result depends on the work guard alone.
    expect(await leaving).toBe(mayLock);
    rig.lock();
    // A new epoch stands for the next unlock, when the notice is fetched. For close with mayLock
    // false the recording was over before this lock, so there is none.
    rig.setEpoch(2);
    expect(rig.shell.idleLock.takeRecordingNotice()).toBe(notice);
  },
);

it('loads the page anew once it records no more and has kept its work, and then only once', async () => {
  const { shell, port, host, clock, settle, showWorkspace, openOver } = await desktopShellRig();
  const { page } = await showWorkspace();
  const checks = () => host.sentTo(page).filter(({ channel }) => channel === 'work-guard:check');
  const loads = () => host.asked('page.load').length;
  // Answers the newest check, so the same helper fits a repeated one with a new id.
  const say = (channel: string, ...more: readonly unknown[]) =>
    host.from(page).send(channel, checks().at(-1)?.values[0], ...more);
  shell.idleLock.report({ kinds: ['voice-memo'] }, page);
  const endEntry = port.holdPageForSecretEntry(openOver());
  // Asked for twice while a recording runs and a PIN is typed: both reasons must be gone before
  // the page is even checked, and the two requests make one load.
  port.reload();
  port.reload();
  await settle();
  shell.idleLock.report({ kinds: [] }, page);
  await settle();
  // The recording is over, but the PIN entry still holds the reload back.
  expect(checks()).toEqual([]);
  endEntry?.();
  await settle();
  // A film is on its way in, longer than a page is waited for at once.
  say('work-guard:ack');
  await clock.advance(45_000);
  // The acknowledged check got no result in 45 seconds, so a second one went out. The single load
  // is the first one of the workspace.
  expect([checks().length, loads()]).toEqual([2, 1]);
  // The person writes on meanwhile, and then pauses.
  host.fire('presence.input', { idleSeconds: 0 });
  // The page agrees each time, at 0, 1000, 2000 and 3000 milliseconds after the last input. Only
  // the fourth round loads, so a short pause in typing does not cost the person the page.
  for (const expected of [1, 1, 1, 2]) {
    say('work-guard:result', true);
    await settle();
    expect(loads()).toBe(expected);
    await clock.advance(1000);
  }
});

it('asks before the person loads the page anew by a key, and ends a wait for the same', async () => {
  const { shell, port, host, settle, told, showWorkspace } = await staying();
  const { page } = await showWorkspace();
  const loads = () => host.asked('page.load').length;
  async function press() {
    const keys = { control: true, shift: true, alt: false, meta: false, composing: false };
    // Control, Shift and R, sent as the host reports a key in the page.
    host.question('page.key', { page: page.id, key: 'R', code: 'KeyR', ...keys });
    await settle();
  }
  async function answer(proceeds: boolean) {
    const [id] = host.sentTo(page).at(-1)?.values ?? [];
    host.from(page).send('work-guard:result', id, proceeds);
    await settle();
  }
  shell.idleLock.report({ kinds: ['voice-memo'] }, page);
  // A new language, say.
  port.reload();
  await press();
  // The person keeps the recording, so the key press loads nothing.
  expect(told).toEqual(['reload']);
  // The end of the recording would set off the waiting reload if it were still there; the key
  // press has to have ended it.
  shell.idleLock.report({ kinds: [] }, page);
  await settle();
  await press();
  await answer(false);
  // One load is the first one of the workspace: the page refused this time, and no earlier request
  // came through either.
  expect(loads()).toBe(1);
  await press();
  await answer(true);
  expect(loads()).toBe(2);
});

it('asks nothing when the workspace is locked, or when the lock will cover the recording', async () => {
  const { port, asked, report, lock } = await recording(async () => false);
  report(['dictation']);
  // The person would answer false if asked, so true together with an empty list shows that no
  // question was put.
  expect([await port.confirmCloseOrQuit('close'), asked]).toEqual([true, []]);
  lock();
  expect([await port.confirmCloseOrQuit('quit'), asked]).toEqual([true, []]);
});

it('keeps the recording when a lock closes the question', async () => {
  const { port, report, lock } = await recording(
    signal =>
      new Promise(resolve =>
        signal.addEventListener('abort', () => resolve(false), { once: true }),
      ),
  );
  report(['screen-recorder']);
  const asked = port.confirmCloseOrQuit('quit');
  lock();
  expect(await asked).toBe(false);
});

it('calls a quit off whose question a lock has taken away', async () => {
  const { port, host, lock, showWorkspace, settle } = await desktopShellRig();
  const { page } = await showWorkspace();
  const asked = port.confirmCloseOrQuit('quit');
  await settle();
  // The page only acknowledges and never gives a result, so the check is still open when the lock
  // comes, and the quit must settle as refused.
  host.from(page).send('work-guard:ack', host.sentTo(page).at(-1)?.values[0]);
  await settle();
  lock();
  expect(await asked).toBe(false);
});

it('covers a recording, and brings the card forward in place of the workspace', async () => {
  const rig = await recording(async () => true);
  const { shell, port, workspace, report, covers, told, log, asked, clock } = rig;
  report(['dictation']);
  // A reload asked for before the cover has to wait for the recording. The lone page.load at the
  // end shows that the cover did not let it through.
  port.reload();
  expect(shell.idleLock.lockCovers('request', 0, 900)).toBe(true);
  expect([workspace.isVisible(), covers.length]).toEqual([false, 1]);
  expect(rig.host.asked('clipboard.forget-marked')).toHaveLength(1);
  // A covered workspace must not appear, so show brings the card to the front, and the reload is
  // only logged.
  port.show();
  port.reload();
  await rig.settle();
  // A page that loads anew records no more.
  expect(rig.host.asked('page.load')).toHaveLength(1);
  expect([workspace.isVisible(), told]).toEqual([false, expect.arrayContaining(['card forward'])]);
  expect(log).toEqual(
    expect.arrayContaining([
      'local-shell show while covered: LOCAL_MAIN_WINDOW_COVERED',
      'local-shell reload while covered: LOCAL_MAIN_WINDOW_COVERED',
    ]),
  );
  const quitting = port.confirmCloseOrQuit('quit');
  await clock.advance(60_000);
  // With no open editors nothing is asked about unsaved work: the recording is the only question,
  // and the quit is approved without a lock.
  expect([await quitting, asked]).toEqual([true, ['quit', 'approved']]);
});

it('locks before a quit where nobody could be asked about a document behind the cover', async () => {
  const { shell, port, report, told, clock } = await recording(async () => true, {
    hasOpenEditors: true,
  });
  report(['dictation']);
  shell.idleLock.lockCovers('request', 0, 900);
  // The word quit goes into the same list as the lock, so their order can be compared.
  void port.confirmCloseOrQuit('quit').then(() => told.push('quit'));
  await clock.advance(60_000);
  // The difference to the test above is the open editors: behind a cover nobody can answer for
  // them, so the lock must come before the quit goes on.
  expect(told.filter(word => ['lock', 'quit'].includes(word))).toEqual(['lock', 'quit']);
});

it('locks before a quit where a recovery key stands in the place of all else that could be asked', async () => {
  let stops = false;
  const { port, card, told, asked, report } = await recording(async () => stops);
  // The hold is given the rig's own card in place of a window from openOver.
  port.holdPageForSecretEntry(card);
  report(['screen-recorder']);
  // A refused quit must leave no trace: nothing is locked as long as the person keeps the
  // recording.
  expect([await port.confirmCloseOrQuit('quit'), told]).toEqual([false, []]);
  stops = true;
  expect([await port.confirmCloseOrQuit('quit'), told]).toEqual([true, ['lock']]);
  // Unsaved work is missing from the list, as the lock replaces that question.
  expect(asked).toEqual(['quit', 'quit']);
});
