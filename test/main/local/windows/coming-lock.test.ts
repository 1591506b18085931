/*
 * Checks the stretch between showing a lock and the application's own state saying that it is
 * locked. showForLock puts the locked card up at once, while become feeds in states that may still
 * belong to the open workspace. Until LOCKED arrives the card has to outrank other cards, hold
 * back a typed PIN and call off a hide that was already under way.
 */
import { describe, expect, it } from 'vitest';
import { cardRig, LOCKED, NOTICE, OPEN, PLACE, QUESTION } from './card-rig.ts';

describe('a lock', () => {
  it('keeps its window in front, whatever is drawn before its own state comes', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    void rig.controller.ask(QUESTION);
    // Its first phase: the workspace counts as unlocked still.
    rig.controller.overWindow()?.destroy();
    // From here neither the notice, nor bringToFront, nor putMainAway may replace the locked card;
    // the last of them returns null instead of a way of closing.
    rig.controller.showForLock(PLACE);
    rig.mainWindow.port.hide();
    await rig.become(NOTICE);
    rig.controller.bringToFront();
    expect(await rig.controller.putMainAway()).toBe(null);
    await rig.emptied();
    expect(rig.shown()).toEqual(['locked', 'shell']);
    rig.lock();
    await rig.become(NOTICE);
    expect(rig.shown()).toEqual(['locked', 'shell']);
    expect(rig.shell().bounds()).toEqual(PLACE.bounds);
    expect(rig.shell().page.zoom()).toBe(1.5);
    await rig.become(LOCKED);
    expect(rig.shown()).toEqual(['locked', 'shell']);
    await rig.openWorkspace();
    expect(rig.shown()).toEqual([null, 'main']);
  });

  it('takes the PIN while the pages still keep their work, and opens once they have', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    rig.controller.showForLock(PLACE);
    expect(await rig.view()).toMatchObject({ screen: 'locked', busy: false });
    await rig.press('unlock', '271828');
    // Busy tells the person that the PIN was taken, though the application hears of it only with
    // the LOCKED state below.
    expect(await rig.view()).toMatchObject({ screen: 'locked', busy: true });
    expect(rig.asked).toEqual([]);
    await rig.become(LOCKED);
    expect(rig.asked).toEqual([['unlock', '271828']]);
  });

  it('forgets a PIN that waits when the computer itself is locked meanwhile', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    rig.controller.showForLock(PLACE);
    await rig.press('unlock', '271828');
    rig.controller.forgetTypedPin();
    expect(await rig.view()).toMatchObject({ screen: 'locked', busy: false });
    await rig.become(LOCKED);
    expect(rig.asked).toEqual([]);
  });

  it('keeps no PIN for later that comes when the workspace is open already', async () => {
    const rig = await cardRig(LOCKED, { arrives: false });
    await rig.become(OPEN);
    await rig.press('unlock', '271828');
    expect(rig.asked).toEqual([['unlock', '271828']]);
    // The PIN went straight through above, so the coming lock must not send it a second time.
    await rig.become(LOCKED);
    expect(rig.asked).toHaveLength(1);
  });

  it('does not wait for an emptied card to hide, and cancels that', async () => {
    const rig = await cardRig(LOCKED);
    await rig.become(OPEN);
    expect(rig.host.sentTo(rig.shell().page).at(-1)?.values).toEqual([null]);
    expect(rig.shell().isVisible()).toBe(true);
    rig.controller.showForLock(PLACE);
    await rig.emptied();
    await rig.clock.advance(10_000);
    expect(rig.shell().isVisible()).toBe(true);

    // The same wait without showForLock does hide the card, which shows that the lock was what
    // cancelled it.
    await rig.become(LOCKED);
    await rig.become(OPEN);
    await rig.clock.advance(10_000);
    expect(rig.shell().isVisible()).toBe(false);
  });
});
