/*
 * Tests the owner of the entry that opens the program at sign-in, and then the channels by which
 * the workspace reaches it. The owner works against a small made-up computer whose state the test
 * decides, so a choice can be accepted, ignored or left waiting for approval. What matters
 * throughout is that the person's wish and the computer's state are separate: the first is
 * recorded, the second is reported.
 */
import { describe, expect, it, vi } from 'vitest';
import { registerLocalAutoStartIpc } from '../../../../src/main/devices/login-item/auto-start-calls.ts';
import {
  createLoginItemOwner,
  type LoginPlace,
  START_HIDDEN_SWITCH,
  startedWithTheComputer,
} from '../../../../src/main/devices/login-item/login-item.ts';
import type { LoginItemState } from '../../../../src/platform/login-items.ts';
import { settled } from '../../../support/manual-clock.ts';
import { pageGround } from '../../../support/page-ground.ts';

/**
 * onOtherwise is an entry that exists but lacks the hidden start, as the test of the older version
 * shows.
 */
const OFF: LoginItemState = { on: false, onOtherwise: false, needsApproval: false };
const WINDOWS: LoginPlace = {
  platform: 'win32',
  command: ['C:\\node.exe', 'C:\\local-main.js'],
  appId: 'com.example',
  packaged: true,
};
const MAC: LoginPlace = { ...WINDOWS, platform: 'darwin' };

/** A computer that makes of every choice what `takes` says. */
async function computer(
  place: LoginPlace,
  { state = OFF, takes = (on: boolean): LoginItemState => ({ ...OFF, on }) } = {},
) {
  const log: string[] = [];
  const [record, openAddress, changed] = [vi.fn(async () => {}), vi.fn(async () => {}), vi.fn()];
  // The new state is whatever `takes` makes of the choice, not the choice itself. Later reads see
  // it, since both use the same variable.
  const set = vi.fn(async (_: unknown, on: boolean) => {
    state = takes(on);
  });
  const owner = createLoginItemOwner({
    items: { read: async () => state, set },
    place,
    record,
    openAddress,
    changed,
    log: line => log.push(line),
  });
  // The owner already looks at the computer when it is created and may rewrite an entry. Waiting
  // here lets a test see that without calling anything.
  await settled();
  return {
    owner,
    log,
    record,
    openAddress,
    changed,
    set,
    // Changes the computer behind the owner's back: it learns of this at its next read.
    become: (next: LoginItemState) => (state = next),
  };
}

describe('opening the program at a sign-in', () => {
  it('is what the computer says, and the choice is kept as it was made', async () => {
    // This computer stays off whatever is asked, so the answer says off while true is still
    // recorded as the person's choice.
    const { owner, record, changed, log, become } = await computer(WINDOWS, { takes: () => OFF });
    expect(await owner.choose(true)).toEqual({ on: false, needsApproval: false });
    expect(record).toHaveBeenCalledWith(true);
    expect(log).toEqual(['open at login: asked on, the computer says off']);
    // Forgets the calls made by choose, so that the single call expected below belongs to the
    // read.
    changed.mockClear();
    become({ ...OFF, on: true });
    // The entries run in order: current() gives the remembered state, read() fetches the new one,
    // and the second current() then agrees with it.
    expect([owner.current(), (await owner.read()).on, owner.current()]).toEqual([
      false,
      true,
      true,
    ]);
    expect(changed).toHaveBeenCalledOnce();
    // A string is no choice. The answer is the present state, and the record still has its one
    // call.
    expect([await owner.choose('true'), record.mock.calls.length]).toEqual([
      { on: true, needsApproval: false },
      1,
    ]);
  });

  it('is written anew where an older version left its entry without the hidden start', async () => {
    const { owner, set, record, log } = await computer(WINDOWS, {
      state: { ...OFF, onOtherwise: true },
    });
    const { appId: name, command } = WINDOWS;
    const item = { name, command, args: [START_HIDDEN_SWITCH] };
    // Nobody chose anything here. Creating the owner was enough to write the entry again under the
    // app's id, with the hidden switch, and to record the choice as on.
    expect(set.mock.calls).toEqual([[item, true]]);
    expect([owner.current(), record.mock.calls]).toEqual([true, [[true]]]);
    expect(log).toEqual([
      'open at login: an entry without the hidden start was written again, the computer says on',
    ]);
  });

  it('leads to the settings where macOS waits for the person', async () => {
    // The choice took, but macOS holds it back: the state is off and needsApproval is set, which
    // opens the settings once.
    const { owner, openAddress, log } = await computer(MAC, {
      takes: () => ({ ...OFF, needsApproval: true }),
    });
    await owner.choose(true);
    expect(openAddress).toHaveBeenCalledOnce();
    expect(log).toEqual(['open at login: asked on, the computer says off (waiting for approval)']);
  });

  it.each([{ packaged: false }, { platform: 'linux' as const }])(
    'is not offered with %j',
    async change => {
      const place = { ...WINDOWS, ...change };
      const { owner, set } = await computer(place);
      expect([owner.offered(), await owner.choose(true)]).toEqual([
        false,
        { on: false, needsApproval: false },
      ]);
      expect(set).not.toHaveBeenCalled();
      // Even with the choice made and the switch present, a place that does not offer the entry
      // never counts as started with the computer.
      expect(startedWithTheComputer({ chosen: true, place, argv: [START_HIDDEN_SWITCH] })).toBe(
        false,
      );
    },
  );

  // Both are needed, the recorded choice and the switch on the command line; either one alone
  // gives a visible start.
  it('starts hidden only where the person chose it', () => {
    const argv = [START_HIDDEN_SWITCH];
    expect(startedWithTheComputer({ chosen: true, place: WINDOWS, argv })).toBe(true);
    expect(startedWithTheComputer({ chosen: false, place: WINDOWS, argv })).toBe(false);
    expect(startedWithTheComputer({ chosen: true, place: WINDOWS, argv: [] })).toBe(false);
  });
});

it('answers the workspace and tells nobody else', async () => {
  const { ground, page, host, main, log } = await pageGround();
  // Here turning it on leads to waiting for approval, so the state asked for below is off but not
  // simply disabled.
  const { owner } = await computer(MAC, { takes: on => ({ ...OFF, needsApproval: on }) });
  registerLocalAutoStartIpc(ground, owner);
  page.send('app:set-auto-start', 'true');
  page.send('app:set-auto-start', true);
  expect(await page.request('app:get-auto-start-state')).toEqual({
    openAtLogin: false,
    status: 'requires-approval',
  });
  const frame = host.from(main.page, { top: false });
  // The frame cannot switch it off. Its requests still resolve, with values that reveal nothing of
  // the real state.
  frame.send('app:set-auto-start', false);
  expect(await frame.request('app:get-auto-start-state')).toMatchObject({ status: 'unknown' });
  expect(await frame.request('app:get-auto-start')).toBe(false);
  // One line is for the string and one for the frame's send. The frame's two requests leave none.
  expect(log).toEqual([
    'local-shell auto-start ignored: LOCAL_AUTO_START_VALUE_REFUSED',
    'local-shell auto-start ignored: LOCAL_SHELL_CALL_REFUSED',
  ]);
});
