/*
 * Covers the card's own window above an open workspace. When the card comes up, the pages beneath
 * are held back and the main window is disabled, so that a PIN cannot land in a page; when it
 * goes, both are undone. If holding fails, the card still shows but offers no place for a secret.
 * Closing the window is passed on as a request to the application, whose state decides whether the
 * card stays.
 */
import { describe, expect, it } from 'vitest';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import { applicationState, REMOVAL } from '../../../support/application-state.ts';
import { settled } from '../../../support/manual-clock.ts';
import { cardRig, LOCKED, NOTICE, PLACE, RESTARTING, RESULT } from './card-rig.ts';

describe('a card above the workspace', () => {
  it('takes no secret when the pages could not be held back', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    // Must come before the card is shown, because the pages are held back as it comes up.
    rig.mainWindow.refuseHolds(true);
    await rig.become(RESULT);
    expect(await rig.view()).toMatchObject({
      over: true,
      actions: ['dismissResult', 'chooseLanguage'],
    });
    const removal = applicationState({ removal: REMOVAL });
    await rig.become(removal);
    expect(await rig.view()).toMatchObject({
      holdRefused: { code: 'LOCAL_HOLD_WITHOUT_OVER_WINDOW' },
      actions: ['closeOver', 'chooseLanguage'],
    });
    expect(await rig.act('confirmPin', '123456')).toEqual({ accepted: false });
    await rig.press('closeOver');
    // The same removal arrives again, yet the card stays closed and cancelRemoval is not asked a
    // second time.
    await rig.become(removal);
    expect([rig.shown(), rig.asked]).toEqual([[null, 'main'], [['cancelRemoval']]]);
  });

  it('holds the pages back while a PIN may be typed, and lets them go', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    // Pages held, then secret entry held: a result needs the first alone, a removal both.
    const held = () => [rig.gate.browserViewsHeld(), rig.gate.secretEntryHeld()];
    await rig.become(RESULT);
    expect(held()).toEqual([true, false]);
    await rig.become(applicationState({ removal: REMOVAL }));
    expect(held()).toEqual([true, true]);
    expect(rig.mainWindow.port.native()?.isEnabled()).toBe(false);
    // With its page crashed the card can no longer be dismissed, so the holds must fall and the
    // main window be enabled, or the workspace would stay stuck.
    rig.host.fire('page.gone', { page: rig.front().page.id, reason: 'crashed', code: 1 });
    expect([held(), rig.mainWindow.port.native()?.isEnabled()]).toEqual([[false, false], true]);
  });

  it('follows the workspace and keeps the focus', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    await rig.become(RESULT);
    const main = rig.mainWindow.port.native();
    main?.setBounds(PLACE.bounds);
    await settled();
    await settled();
    expect(rig.front().bounds()).toEqual(PLACE.bounds);
    // The main window loses the focus and gets it back; the last focus request must then go to the
    // card above it.
    for (const focused of [false, true]) {
      const state = { bounds: PLACE.bounds, visible: true, minimized: false, maximized: false };
      rig.host.fire('window.changed', {
        window: main?.id ?? 0,
        state: { ...state, fullScreen: false, focused },
      });
    }
    await settled();
    const focused = rig.host.asked('window.do').filter(({ action }) => action === 'focus');
    expect(focused.at(-1)?.window).toBe(rig.front().id);
  });

  // The last value is what the application is asked for. Restarting programs and a removal being
  // proved cannot be called off, so closing asks nothing. The window survives in every case, since
  // the state has not changed yet.
  it.each<[string, ApplicationState, unknown[][]]>([
    ['programs that start again', RESTARTING, []],
    [
      'a removal that is being proved',
      applicationState({ removal: { ...REMOVAL, busy: true } }),
      [],
    ],
    ['a removal', applicationState({ removal: REMOVAL }), [['cancelRemoval']]],
    ['a notice', NOTICE, [['dismissNotices']]],
    ['a result', RESULT, [['dismissResult']]],
  ])('goes only as Escape lets it: %s', async (_, state, expected) => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    await rig.become(state);
    const over = rig.front();
    await rig.close(over);
    expect([over.isDestroyed(), rig.asked]).toEqual([false, expected]);
  });
});
