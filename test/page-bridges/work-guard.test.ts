/*
 * Tests the page's side of the question whether work would be lost by going on. `rig` joins the
 * bridge to a played door and a clock moved by hand, so that answers and waiting times can be
 * followed exactly. The main side's check is acknowledged at once and its result follows after the
 * page's handlers were asked; the other tests cover bad ids, a quit called off and the pace of
 * change notices.
 */
import { expect, it, vi } from 'vitest';
import { createWorkGuardBridge } from '../../src/page-bridges/families/work-guard.ts';
import { manualClock, settled } from '../support/manual-clock.ts';
import { playedDoor } from './played-door.ts';

function rig() {
  const clock = manualClock();
  const { main, said, tell } = playedDoor();
  const guard = createWorkGuardBridge(main, clock);
  // The bridge starts listening while it is made, which the door notes; cleared so that tests see
  // only what comes later.
  said.length = 0;
  return { clock, guard, said, tell };
}

// Handlers are asked in turn, and the first answer other than true ends it: `'true'` is a string,
// so one is heard and the result is false. An unknown mode is treated like `interactive`. In
// `unattended` all three are heard and the result is true whatever they say. With no handlers
// nothing objects.
it.each([
  ['interactive', [true, async () => true], 2, true],
  ['interactive', ['true', true], 1, false],
  ['interactive', [true, async () => Promise.reject(new Error('no answer'))], 2, false],
  ['anything else', [false, true], 1, false],
  ['unattended', [false, undefined, true], 3, true],
  ['interactive', [], 0, true],
])(
  'a page that is asked %s, whose handlers say %j, hears %i of them and answers %s',
  async (mode, answers, asked, proceed) => {
    const { guard, said, tell } = rig();
    const handlers = answers.map(answer =>
      vi.fn(() => (typeof answer === 'function' ? answer() : answer)),
    );
    for (const handler of handlers) guard.onWorkGuardCheck(handler);
    tell('work-guard:check', 'wg-1', mode);
    // Checked before anything is awaited: the acknowledgement may not wait for handlers that take
    // their time.
    expect(said).toEqual([['send', 'work-guard:ack', 'wg-1']]);
    await settled();
    expect(said.slice(1)).toEqual([['send', 'work-guard:result', 'wg-1', proceed]]);
    expect(handlers.filter(handler => handler.mock.calls.length > 0)).toHaveLength(asked);
  },
);

it('answers no question that is not the main side’s own', async () => {
  const { said, tell } = rig();
  // A space, an empty id, 81 characters and a number each make the id invalid, and then not even
  // an acknowledgement is sent.
  for (const id of ['wg 1', '', 'x'.repeat(81), 7]) tell('work-guard:check', id, 'interactive');
  await settled();
  expect(said).toEqual([]);
});

it('tells every page screen that a quit is off, also past one that fails', () => {
  const { guard, tell } = rig();
  const hear = vi.fn();
  guard.onWorkGuardCancelled(() => {
    throw new Error('a fault of the page');
  });
  const remove = guard.onWorkGuardCancelled(hear);
  // The failing listener was added first, so `hear` is reached only if its error is caught.
  tell('work-guard:cancelled');
  remove();
  tell('work-guard:cancelled');
  expect(hear).toHaveBeenCalledOnce();
});

it('tells of changes at once, and then no more often than four times a second', async () => {
  const { clock, guard, said } = rig();
  // Calls fall at 0, 10 and so on to 90 ms; the first is sent at once and the others share one
  // later notice. The clock then stands at 100, so 149 more gives 249, still silent, and the next
  // millisecond reaches 250.
  for (let call = 0; call < 10; call += 1) {
    guard.notifyWorkDirtied();
    await clock.advance(10);
  }
  expect(said).toHaveLength(1);
  await clock.advance(149);
  expect(said).toHaveLength(1);
  await clock.advance(1);
  expect(said).toHaveLength(2);
  // Nothing was waiting, so this second stays silent and the next change goes out at once again.
  await clock.advance(1000);
  guard.notifyWorkDirtied();
  expect(said).toHaveLength(3);
});
