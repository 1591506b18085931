/*
 * Runs the shell's yes-or-no question and the cover that hides a workspace behind a PIN. A
 * question is a promise that the card, a closed window or an abort signal settles, and it borrows
 * whichever window the card lies in. The cover keeps its card in the shell window and holds back
 * results and notices until it is lifted or the workspace is locked. What reaches the cover's
 * ports is collected in pins, so a test can tell an action that was refused from one that was
 * passed on.
 */
import { describe, expect, it } from 'vitest';
import type { UncoverAnswer } from '../../../../src/main/idle-lock/idle-lock-ports.ts';
import type { ClosedWindows } from '../../../../src/main/local/windows/controller-ports.ts';
import { settled } from '../../../support/manual-clock.ts';
import {
  type CardRig,
  cardRig,
  LOCKED,
  NOTICE,
  OPEN,
  PLACE,
  QUESTION,
  RESULT,
} from './card-rig.ts';

/**
 * 18:40 in local time, which the card is expected to show on a twelve-hour clock as 06:40.
 */
const COVER = { cover: 1, boundAt: new Date(2026, 0, 1, 18, 40).getTime(), saving: false };

describe("the shell's question", () => {
  const start = async (first = OPEN) => {
    const rig = await cardRig(LOCKED);
    await rig.become(first);
    await rig.emptied();
    return rig;
  };

  // The last value is what the caller gets. Anything but a clear yes counts as no, even a window
  // destroyed under the question.
  it.each<[string, (rig: CardRig) => unknown, boolean]>([
    ['yes', rig => rig.press('answerQuestion', 'yes'), true],
    ['no', rig => rig.press('answerQuestion', 'no'), false],
    ['a closed card', rig => rig.close(rig.front()), false],
    ['a window that is gone', rig => rig.front().destroy(), false],
  ])('is answered by %s, above the workspace', async (_, answer, expected) => {
    const rig = await start();
    const answered = rig.controller.ask(QUESTION);
    expect(rig.shown()).toEqual(['question', 'over', 'main']);
    await settled();
    await settled();
    expect(await rig.act('chooseLanguage', 'he')).toEqual({ accepted: false });
    // A second question is answered no at once and leaves the first one waiting.
    expect(await rig.controller.ask(QUESTION)).toBe(false);
    await answer(rig);
    expect(await answered).toBe(expected);
    expect(rig.shown()).toEqual([null, 'main']);
  });

  it('is answered no by closing its window, and by the signal', async () => {
    const rig = await start(LOCKED);
    const closed = rig.controller.ask(QUESTION);
    expect(rig.shown()).toEqual(['question', 'shell']);
    await rig.close(rig.shell());
    // The closing was used up as the answer: the application was asked for nothing.
    expect([await closed, rig.asked]).toEqual([false, []]);

    const stop = new AbortController();
    const aborted = rig.controller.ask(QUESTION, stop.signal);
    stop.abort();
    expect(await aborted).toBe(false);
    // A signal that was aborted beforehand answers no as well, without a card.
    expect(await rig.controller.ask(QUESTION, stop.signal)).toBe(false);
    expect(rig.shown()).toEqual(['locked', 'shell']);
  });
});

describe('a cover', () => {
  // Opens the workspace, hides its window and lays the cover at PLACE. By default a PIN uncovers
  // and a closed window hides.
  async function covered(
    uncover: () => Promise<UncoverAnswer> = async () => ({ uncovered: true }),
    closedWindows: () => Promise<ClosedWindows> = async () => 'hide',
  ) {
    const pins: unknown[][] = [];
    const rig = await cardRig(LOCKED, {
      cover: {
        uncover(...values) {
          pins.push(values);
          return uncover();
        },
        stopAndLock: async () => void pins.push(['stop']),
      },
      closedWindows,
    });
    await rig.openWorkspace();
    rig.mainWindow.port.hide();
    rig.controller.cover.show(PLACE, COVER);
    await settled();
    return { ...rig, rig, pins };
  }

  it('leaves a way back to its card where no icon is one, and to nothing else', async () => {
    const { rig, become, controller, close } = await covered(undefined, async () => 'minimize');
    await close(rig.shell());
    await become(NOTICE);
    // With 'minimize' the shell still counts as visible, and the notice neither restores it nor
    // replaces the card.
    expect([rig.shell().isMinimized(), rig.shown()]).toEqual([true, ['covered', 'shell']]);
    controller.showShellWindow();
    expect(rig.shell().isMinimized()).toBe(false);
  });

  it('shows its card alone, and what belongs to it', async () => {
    const { rig, act, view, become, controller, close, pins } = await covered();
    expect(await view()).toMatchObject({
      screen: 'covered',
      coverUntil: expect.stringMatching(/^06:40/),
    });
    expect(rig.shell().bounds()).toEqual(PLACE.bounds);
    expect(await act('unlock', '123456')).toEqual({ accepted: false });
    // A result that arrives under the cover must not show over it.
    await become(RESULT);
    expect(rig.shown()).toEqual(['covered', 'shell']);

    await close(rig.shell());
    await become(NOTICE);
    // Here closing hides the shell. The notice does not bring it back, but asking for the window
    // does.
    expect([rig.shown(), rig.asked]).toEqual([['covered'], []]);
    controller.showShellWindow();
    expect(rig.shown()).toEqual(['covered', 'shell']);

    const answered = controller.ask(QUESTION);
    expect(rig.shown()).toEqual(['question', 'shell']);
    await act('answerQuestion', 'yes');
    expect(await answered).toBe(true);

    expect(await act('stopRecordingAndLock')).toEqual({ accepted: true });
    expect(pins).toEqual([['stop']]);
    // While a recording is being saved, no PIN can be entered and stopping is no longer offered.
    controller.cover.update({ ...COVER, saving: true });
    expect(await view()).toMatchObject({
      screen: 'covered-saving',
      actions: ['quit', 'chooseLanguage'],
    });
    // Locking ends the cover by itself, without a call to hide.
    await become(LOCKED);
    expect(rig.shown()).toEqual(['locked', 'shell']);
  });

  it('takes one PIN at a time and tells its refusal', async () => {
    const refusals = ['LOCAL_PIN_WRONG', 'LOCAL_ACCESS_NOT_NOW'];
    let finish = () => {};
    // The executor runs at once, so finish is the real resolver before the first PIN is sent. Once
    // resolved, the promise holds up no later attempt.
    const proved = new Promise<void>(resolve => {
      finish = resolve;
    });
    const { act, view, pins, controller, rig } = await covered(async () => {
      await proved;
      return { uncovered: false, code: refusals.shift() ?? '', retryAfterSeconds: 30 };
    });
    const first = act('uncover', '1');
    expect(await view()).toMatchObject({ busy: true });
    expect(await act('uncover', '2')).toEqual({ accepted: false });
    finish();
    expect(await first).toEqual({ accepted: true });
    expect(await view()).toMatchObject({
      busy: false,
      error: { code: 'LOCAL_PIN_WRONG', retryAfterSeconds: 30 },
    });
    expect(await act('uncover', '3')).toEqual({ accepted: true });
    // The second refusal, LOCAL_ACCESS_NOT_NOW, is not shown as an error, and the earlier one is
    // gone.
    expect(await view()).toMatchObject({ error: null });
    // The PIN '2' came while '1' was being checked and never reached the port. The leading 1 is
    // the number of the cover.
    expect(pins).toEqual([
      [1, '1'],
      [1, '3'],
    ]);

    // As long as a page has a file dialog open, a PIN is refused. Releasing the gate ends that.
    const release = rig.gate.pageFileDialogOpened();
    expect(await view()).toMatchObject({ pageDialogOpen: true });
    expect(await act('uncover', '4')).toEqual({ accepted: false });
    release();
    controller.cover.hide();
    await rig.emptied();
    expect(rig.shown()).toEqual([null, 'main']);
  });
});
