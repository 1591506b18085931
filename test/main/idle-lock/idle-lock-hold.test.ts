/*
 * Checks what becomes of a recording when the workspace should lock. While sound is recorded, the
 * hold puts a cover over the workspace instead of locking; when the recording or its time ends,
 * the pages are asked to save and the lock follows. Tests drive this through `holdRig`: `report`
 * is the page telling what it records, `idleCheck` asks whether the lock must wait and may itself
 * begin the cover or the saving, and `saved` is the page's word on the outcome. That outcome is
 * kept until `takeRecordingNotice` is called after an unlock, and a marker carries a loss over to
 * the next start.
 */
import { describe, expect, it, vi } from 'vitest';
import { firstCount } from '../../../src/main/idle-lock/first-count.ts';
import { refused } from '../../../src/shared/coded-error.ts';
import { settled } from '../../support/manual-clock.ts';
import { type HoldRig, holdRig, LIMIT, memoryMarker } from './hold-rig.ts';

const rightPin = async () => ({ ok: true }) as const;

async function covered(ports: Parameters<typeof holdRig>[0] = {}): Promise<HoldRig> {
  const rig = await holdRig(ports);
  // The report has to come first: with nothing recorded the idle check answers false and no cover
  // begins.
  rig.report('dictation');
  expect(rig.idleCheck()).toBe(true);
  expect(rig.hold.covered()).toBe(true);
  return rig;
}

describe('a cover', () => {
  it('takes the workspace out of sight and hearing, and the PIN gives all of it back', async () => {
    const rig = await holdRig();
    const { hold, main, second, shell, screen, gate } = rig;
    // One window is muted and the other minimized beforehand, so the test can tell restoring the
    // old state from merely showing and unmuting everything.
    second.page.setMuted(true);
    main.minimize();
    rig.report('meeting', 'dictation');
    expect(rig.idleCheck()).toBe(true);

    expect([main, second].map(window => window.isVisible())).toEqual([false, false]);
    expect([main, second, shell].map(({ page }) => page.isMuted())).toEqual([true, true, false]);
    expect(gate.pageCallRefusal('window:minimize')).toBe('LOCAL_GATE_COVERED');
    expect(gate.browserViewsHeld()).toBe(true);
    expect(screen.asked('presence.keep-awake').at(-1)).toEqual({ what: 'computer' });
    // The bound is 14:01: four hours after the start at ten, and one more minute in which the
    // pages save and the lock follows.
    expect(rig.cards).toEqual([
      {
        cover: 1,
        boundAt: Date.UTC(2026, 0, 1, 14, 1),
        saving: false,
      },
    ]);
    const [{ body = '' } = {}] = screen.asked('notification.show');
    expect(body).toBe(`until ${hold.state().boundTime}`);

    expect(await hold.uncoverWithPin(1, rightPin)).toEqual({ uncovered: true });
    await settled();
    expect([main, second].map(window => window.isVisible())).toEqual([true, true]);
    // The main window is minimized again and can be heard, while the second stays muted as it was
    // before the cover.
    expect([main.isMinimized(), main.page.isMuted(), second.page.isMuted()]).toEqual([
      true,
      false,
      true,
    ]);
    expect([gate.coverModeActive(), gate.browserViewsHeld()]).toEqual([false, false]);
    expect(rig.cards.at(-1)).toBe('hidden');
    // The recording went on behind the cover, and no lock took place.
    expect([hold.recordingReported(), rig.locks()]).toEqual([true, 0]);
    expect(rig.log).toEqual([]);
  });

  it('takes in what pages open behind it', async () => {
    const { hold, desktop } = await covered();
    const late = desktop.windows.create({ width: 300, height: 200, show: false });
    // The window wants to be shown. That wish is kept while the cover stands and carried out when
    // the PIN is right.
    hold.windowMadeWhileCovered(late, { show: true });
    hold.pageMadeWhileCovered(late.page);
    await settled();
    expect(late.page.isMuted()).toBe(true);
    await hold.uncoverWithPin(1, rightPin);
    expect([late.isVisible(), late.page.isMuted()]).toEqual([true, false]);
  });

  it('brings the workspace up also where its window was closed before', async () => {
    const rig = await holdRig();
    rig.report('dictation');
    // Restoring the earlier state alone would leave the person with no window after the PIN, so
    // the main window is shown in any case.
    rig.main.hide();
    await settled();
    rig.idleCheck();
    await rig.hold.uncoverWithPin(1, rightPin);
    expect(rig.main.isVisible()).toBe(true);
  });

  it('counts a PIN only for the cover under which it was typed', async () => {
    const rig = await covered();
    const { hold } = rig;
    const proof = vi.fn(rightPin);
    // The open cover has number 1. A PIN for another one is turned away before it is checked, so
    // it cannot use up an attempt.
    expect(await hold.uncoverWithPin(2, proof)).toEqual({
      uncovered: false,
      code: 'LOCAL_COVER_NOT_OPEN',
    });
    expect(proof).not.toHaveBeenCalled();
    const wrong = async () => refused('LOCAL_PIN_WRONG', 30);
    expect(await hold.uncoverWithPin(1, wrong)).toEqual({
      uncovered: false,
      code: 'LOCAL_PIN_WRONG',
      retryAfterSeconds: 30,
    });
    // The cover ends while the PIN is still being checked, because a screen recording cannot go on
    // behind it. The right PIN then comes too late and must not bring the windows back.
    const late = hold.uncoverWithPin(1, async coverStillOpen => {
      rig.report('screen-recorder');
      expect(coverStillOpen()).toBe(false);
      return { ok: true };
    });
    expect(await late).toEqual({ uncovered: false, code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' });
    expect(rig.main.isVisible()).toBe(false);
  });

  it('is over in time although somebody uses the computer behind it', async () => {
    const rig = await covered();
    const { hold, clock } = rig;
    const { boundAt } = hold.state();
    // From here on the idle time says that somebody is there, so the end can only come from the
    // cover's own time.
    rig.away.seconds = 0;
    // The page has to report again within a minute or its recording counts as ended, and
    // `recordFor` does so every 30 seconds. This stops one second short of four hours.
    await rig.recordFor(4 * 60 * 60_000 - 1000);
    expect(hold.state().saving).toBe(false);
    await rig.recordFor(1000);
    expect(hold.state().saving).toBe(true);
    rig.saved(0);
    // Saving began at 14:00:00 and the lock follows at 14:00:20, within the bound of 14:01.
    await clock.advance(20_000);
    expect(rig.locks()).toBe(1);
    expect(clock.now()).toBeLessThan(boundAt ?? 0);
  });

  // The first row is 900 + 14,400 = 15,300 seconds without anybody there. In the fourth, a minute
  // without a report is enough to end the recording.
  it.each<[string, (rig: HoldRig) => unknown]>([
    ['nobody was there for four hours', rig => rig.hold.idleLockWaits(LIMIT + 4 * 3600, LIMIT)],
    ['the recording ended', rig => rig.report()],
    ['the screen is recorded too', rig => rig.report('dictation', 'screen-narration')],
    ['the page fell silent', ({ clock }) => clock.advance(60_000)],
    ['the page went elsewhere', ({ main }) => main.page.load('https://elsewhere/')],
    ['the card was closed', ({ shell }) => shell.destroy()],
  ])('lets the pages save and then locks when %s', async (_, end) => {
    const rig = await covered();
    await end(rig);
    await settled();
    expect(rig.hold.state()).toMatchObject({ covered: true, saving: true });
    // Both pages are asked, although only the main one records.
    expect(rig.asked).toEqual([rig.main.page.id, rig.second.page.id]);
    rig.saved(0);
    // Even when everything is saved at once, the lock comes only after the full 20 seconds.
    await rig.clock.advance(19_000);
    expect(rig.locks()).toBe(0);
    await rig.clock.advance(1000);
    expect(rig.locks()).toBe(1);
    rig.unlock();
    expect(rig.hold.takeRecordingNotice()).toBe('recordingSaved');
  });

  it('locks without a question to the pages when the recording page is gone', async () => {
    const rig = await covered();
    // The page that held the recording can no longer answer, so nobody is asked and the notice can
    // only say that it may be lost.
    rig.screen.fire('page.gone', { page: rig.main.page.id, reason: 'crashed', code: 1 });
    expect(rig.hold.state().saving).toBe(true);
    // The idle check need not wait for the lock that is due.
    expect([rig.asked, rig.idleCheck()]).toEqual([[], false]);
    await rig.clock.advance(20_000);
    rig.unlock();
    expect(rig.hold.takeRecordingNotice()).toBe('recordingMaybeNotSaved');
  });
});

describe('a lock', () => {
  type Ask = (rig: HoldRig) => boolean;
  const idle: Ask = rig => rig.idleCheck();
  const request: Ask = ({ hold }) => hold.lockCovers('request', 5, LIMIT);
  const screenLock: Ask = ({ hold }) => hold.lockCovers('os-lock', 5, LIMIT);
  const close: Ask = ({ hold }) => hold.closeCovers();
  // Each of these answers true when the lock or the close is held back.
  const asks = { idle, request, screenLock, close };
  const phases: Record<string, (rig: HoldRig) => unknown> = {
    quiet: () => {},
    recording: rig => rig.report('voice-memo'),
    'recording the screen': rig => rig.report('screen-recorder'),
    'recording beside a file dialog'(rig) {
      rig.report('dictation');
      rig.gate.pageFileDialogOpened();
    },
    covered(rig) {
      rig.report('dictation');
      rig.idleCheck();
    },
    saving(rig) {
      rig.report('dictation');
      void rig.hold.passBeforeClosing();
    },
    // Here the pages have saved and the lock is on its way. A new recording reported now must not
    // stop it.
    async due(rig) {
      rig.report('screen-recorder');
      rig.idleCheck();
      await settled();
      rig.saved(0);
      await settled();
      rig.report('dictation');
    },
  };

  // A screen recording is never put behind a cover, so the idle check waits only for the pages to
  // save, and other locks go ahead. Once a cover stands, a request or a close locks for real,
  // while the lock of the computer's own screen leaves it standing.
  it.each<[phase: keyof typeof phases, heldBack: (keyof typeof asks)[]]>([
    ['quiet', []],
    ['recording', ['idle', 'request', 'screenLock', 'close']],
    ['recording the screen', ['idle']],
    ['recording beside a file dialog', ['idle']],
    ['covered', ['idle', 'screenLock']],
    ['saving', ['idle']],
    ['due', []],
  ])('while %s is held back only for %j', async (phase, heldBack) => {
    for (const [name, ask] of Object.entries(asks)) {
      // Each question gets a rig of its own, because asking can begin a cover and so change the
      // next answer.
      const rig = await holdRig();
      await phases[phase]?.(rig);
      expect([name, ask(rig)]).toEqual([name, heldBack.some(held => held === name)]);
    }
  });

  it('waits for no file dialog of a page when nobody is there', async () => {
    const rig = await holdRig();
    // An open file dialog would otherwise keep the saving waiting for a person who is away.
    const open = rig.gate.pageFileDialogSignal();
    rig.report('screen-recorder');
    rig.idleCheck();
    expect(open.aborted).toBe(true);
  });

  it('covers for nothing but idle time where nobody chose a time to lock', async () => {
    // Without a limit, neither the computer's screen lock nor a close begins a cover, even while
    // sound is recorded.
    const rig = await holdRig({ limitSeconds: () => null });
    rig.report('dictation');
    expect(rig.hold.lockCovers('os-lock', 5, null)).toBe(false);
    expect(rig.hold.closeCovers()).toBe(false);
    // With the extension off, idle time is the one reason left for a cover.
    const plain = await holdRig({ coverExtension: false });
    plain.report('dictation');
    expect([request(plain), close(plain), idle(plain)]).toEqual([false, false, true]);
  });

  it('belongs to the close that was let go for ten seconds', async () => {
    // A request that follows a covered close counts as part of it for 10,000 ms, the last one
    // included. One millisecond later it is a lock of its own, for which this rig has no cover.
    for (const [ms, covers] of [
      [10_000, true],
      [10_001, false],
    ] as const) {
      const rig = await holdRig({ coverReasons: ['close'] });
      rig.report('dictation');
      expect(close(rig)).toBe(true);
      await rig.clock.advance(ms);
      expect(request(rig)).toBe(covers);
    }
  });

  it('goes ahead when anything about the hold fails', async () => {
    // The hold needs the language to build its cover. An error there must answer false, since a
    // failed hold that answered true would leave the workspace open with nobody there.
    const rig = await holdRig({
      language() {
        throw new Error('no language');
      },
    });
    rig.report('dictation');
    expect([idle(rig), request(rig)]).toEqual([false, false]);
    expect(rig.log).toEqual([
      'local-shell idle lock: LOCAL_IDLE_HOLD_FAILED',
      'local-shell idle lock: LOCAL_LOCK_COVER_FAILED',
    ]);
  });
});

describe('what became of a recording', () => {
  // Only a plain 0 counts as saved. Silence for 45 seconds, or a lock before the page has
  // answered, leaves the outcome open, and the notice says so.
  it.each<[string, (rig: HoldRig) => unknown, string | null]>([
    ['saved', rig => rig.saved(0), 'recordingSaved'],
    ['two were not saved', rig => rig.saved(2), 'recordingNotSaved'],
    ['the page did not say', ({ clock }) => clock.advance(45_000), 'recordingMaybeNotSaved'],
    ['the computer went to sleep before', () => {}, 'recordingMaybeNotSaved'],
  ])('is told once after the next unlock: %s', async (_, end, notice) => {
    const { marker, stands } = memoryMarker();
    const rig = await covered({ marker });
    const stopping = rig.hold.stopAndLock();
    await settled();
    await end(rig);
    await settled();
    // Nothing is told before the unlock, even when the outcome is already known.
    expect(rig.hold.takeRecordingNotice()).toBeNull();
    // The hold may have locked by itself by now, and a second lock would not be the case under
    // test.
    if (rig.locks() === 0) rig.lock();
    // Whoever waits for the pages goes on at once when a lock came first.
    await stopping;
    // After anything but a full save the marker stays until the notice has been taken, so a crash
    // in between does not hide the loss.
    expect(stands()).toBe(notice !== 'recordingSaved');
    rig.unlock();
    expect([rig.hold.takeRecordingNotice(), rig.hold.takeRecordingNotice()]).toEqual([
      notice,
      null,
    ]);
    expect(stands()).toBe(false);
  });

  it('is saved when the page has said so, although another one still answers', async () => {
    const { marker, stands } = memoryMarker();
    // The request to the pages never finishes here, so the outcome can only come from what the
    // main page reports.
    const rig = await covered({ marker, askToPreserve: () => new Promise(() => {}) });
    void rig.hold.stopAndLock();
    rig.saved(0);
    rig.lock();
    rig.unlock();
    expect([rig.hold.takeRecordingNotice(), stands()]).toEqual([null, false]);
  });

  it.each<[string, (rig: HoldRig) => Promise<void>]>([
    ['is stopped from its card', ({ hold }) => hold.stopAndLock()],
    ['ends with the program, behind a cover', ({ hold }) => hold.passBeforeClosing()],
  ])('holds until every other page has saved too when it %s', async (_, stop) => {
    // `came` stays open until `give` is called, which stands for a page that is slow to save.
    const other = firstCount();
    const rig = await covered({ askToPreserve: () => other.came });
    const ended = vi.fn();
    void stop(rig).then(ended);
    rig.saved(0);
    // The recording itself is saved, yet after 40 seconds the stop still waits for the other page
    // and nothing has locked.
    await rig.clock.advance(40_000);
    expect([ended.mock.calls.length, rig.locks()]).toEqual([0, 0]);
    other.give(0);
    await settled();
    expect(ended).toHaveBeenCalled();
  });

  it('waits for nothing else of its page before a question once it is saved', async () => {
    // Without a cover, closing goes on once the recording is saved, although the request to the
    // page never ends. Behind a cover it would wait.
    const rig = await holdRig({ askToPreserve: () => new Promise(() => {}) });
    rig.report('dictation');
    const ended = vi.fn();
    void rig.hold.passBeforeClosing().then(ended);
    rig.saved(0);
    await rig.clock.advance(1_000);
    expect(ended).toHaveBeenCalled();
  });

  it.each<[string, (rig: HoldRig) => unknown]>([
    ['behind a cover', rig => rig.idleCheck()],
    [
      'before it told of a loss',
      async rig => {
        const saving = rig.hold.passBeforeClosing();
        rig.saved(1);
        await saving;
      },
    ],
  ])('is known at the next start when this one ended %s', async (_, begin) => {
    const { marker, stands } = memoryMarker();
    const rig = await holdRig({ marker });
    rig.report('dictation');
    await begin(rig);
    // The program ends here without having told anybody, so the marker has to stay behind.
    rig.hold.lockStarted('stop');
    expect(stands()).toBe(true);
    // The next run starts with a marker that was found, and has a loss to tell although it never
    // recorded.
    const next = await holdRig({ marker: memoryMarker(true).marker });
    expect(next.hold.takeRecordingNotice()).toBe('recordingLostAtStop');
  });

  it.each<[string, (rig: HoldRig) => unknown]>([
    ['is saved', rig => rig.saved(0)],
    ['ends without a word', ({ clock }) => clock.advance(45_000)],
  ])('is a loss until it was told, also when the next one %s', async (_, endNext) => {
    const rig = await holdRig();
    // The first recording loses two parts. Whatever the second one comes to, saved or silent, must
    // not replace that worse news.
    for (const end of [() => rig.saved(2), endNext]) {
      rig.report('dictation');
      const saving = rig.hold.passBeforeClosing();
      // The end has to come before the wait, because the saving finishes only with an answer or
      // when its time runs out.
      await end(rig);
      await saving;
    }
    rig.lock();
    rig.unlock();
    expect(rig.hold.takeRecordingNotice()).toBe('recordingNotSaved');
  });

  it.each([
    [0, null],
    [1, 'recordingNotSaved'],
    [null, 'recordingMaybeNotSaved'],
  ])('in the first phase of a lock is %j: %j', async (failed, notice) => {
    const rig = await holdRig();
    rig.report('dictation');
    const plan = rig.hold.phaseZeroBegins();
    expect(plan).toMatchObject({ askWindows: true, outcomeAdmitted: true });
    // Without an answer from the page the plan's outcome stays open while the clock stands still,
    // so this row goes straight to the lock.
    if (failed !== null) {
      rig.saved(failed);
      expect(await plan.outcome).toBe(failed);
    }
    rig.lock();
    rig.unlock();
    expect(rig.hold.takeRecordingNotice()).toBe(notice);
  });
});

describe('the first phase of a lock after the pages have saved', () => {
  // A save counts for the lock that follows soon after it. Once a minute has passed, somebody has
  // been at the computer or a new recording runs, there may be unsaved work again, so the pages
  // are asked once more.
  it.each<[string, (rig: HoldRig) => unknown, boolean]>([
    ['right after', ({ clock }) => clock.advance(30_000), false],
    ['a minute later', ({ clock }) => clock.advance(60_000), true],
    [
      'once somebody was there',
      async rig => {
        await rig.clock.advance(30_000);
        rig.away.seconds = 3;
      },
      true,
    ],
    ['once the page records again', rig => rig.report('dictation'), true],
  ])('asks them again or not: %s', async (_, then, asks) => {
    const rig = await holdRig();
    rig.report('dictation');
    const saving = rig.hold.passBeforeClosing();
    rig.saved(0);
    await saving;
    expect(rig.hold.recordingReported()).toBe(false);
    await then(rig);
    expect(rig.hold.phaseZeroBegins().askWindows).toBe(asks);
  });
});

describe('the page', () => {
  it('is heard only in the exact words, and only as the main window', async () => {
    const rig = await holdRig();
    const { hold, main, second } = rig;
    hold.report({ kinds: ['dictation'] }, second.page);
    // A kind named twice, an unknown kind, a bare word and null are refused whole, and so is a
    // report with an extra field.
    for (const kinds of [['dictation', 'dictation'], ['singing'], 'dictation', null]) {
      hold.report({ kinds }, main.page);
    }
    hold.report({ kinds: ['dictation'], more: 1 }, main.page);
    expect(hold.recordingReported()).toBe(false);
    // A count must be a whole number from 0 up, and 6 is already too high.
    for (const failed of [-1, 2.5, 6, '0']) hold.outcome({ failed }, main.page);
    expect(new Set(rig.log)).toEqual(
      new Set([
        'local-shell idle lock: LOCAL_IDLE_HOLD_REPORT_REFUSED',
        'local-shell idle lock: LOCAL_IDLE_HOLD_OUTCOME_REFUSED',
      ]),
    );
    // Six refused reports, the one from the second window among them, and four refused outcomes
    // make ten lines.
    expect(rig.log).toHaveLength(10);
  });

  it('runs at full speed while it records, and the computer stays awake for sound alone', async () => {
    const rig = await holdRig();
    const { screen } = rig;
    rig.report('screen-recorder');
    await settled();
    // A recording of the screen alone does not keep the computer awake, but its page still runs
    // unthrottled.
    expect(screen.asked('presence.keep-awake')).toEqual([]);
    expect(screen.asked('page.set')).toEqual([{ page: rig.main.page.id, throttled: false }]);
    rig.report('screen-recorder', 'meeting');
    await rig.clock.advance(59_000);
    // Each report starts the minute anew: 118 seconds after the first one the recording still
    // counts, because the last came 59 seconds ago.
    rig.report('meeting');
    await rig.clock.advance(59_000);
    expect(rig.hold.recordingReported()).toBe(true);
    await rig.clock.advance(1000);
    expect(rig.hold.recordingReported()).toBe(false);
    // Repeated reports do not ask again: staying awake is asked for once and given up once.
    expect(screen.asked('presence.keep-awake')).toEqual([{ what: 'computer' }, { what: null }]);
    expect(screen.asked('page.set').at(-1)).toEqual({ page: rig.main.page.id, throttled: true });
  });

  it('goes on recording beside a link that opens elsewhere, until another page takes its place', async () => {
    const { report, hold, screen, main } = await holdRig();
    report('dictation');
    const link = { page: main.page.id, url: 'https://news.example/', mainFrame: true };
    // The page may not go to the link itself and keeps its document, so the recording goes on.
    // Only the real load below ends it.
    expect(screen.question('page.navigate', { ...link, redirectedFrom: null })).toBe(false);
    expect(hold.recordingReported()).toBe(true);
    await main.page.load('https://news.example/');
    expect(hold.recordingReported()).toBe(false);
  });
});
