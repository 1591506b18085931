/*
 * Tests the pieces that bring a quit to its end: the latch that follows a quit request through the
 * platform's events, the lifecycle that holds the quit until the supervisor has stopped, and the
 * tail that tells how long it all took. For the first two, a `make` helper hands in callbacks that
 * record what was done, so that tests can compare ordered lists and counts. Platform events are
 * told by hand, since the recorded `quit` raises none itself. Manual clocks drive the deadlines up
 * to and past their limits.
 */
import { describe, expect, it, vi } from 'vitest';
import {
  bindSupervisorToLifecycle,
  type LifecycleOptions,
} from '../../../../src/main/local/quit/local-lifecycle.ts';
import { createQuitLatch } from '../../../../src/main/local/quit/local-quit-latch.ts';
import { createQuitTail } from '../../../../src/main/local/quit/local-quit-tail.ts';
import type { ApplicationEvents } from '../../../../src/platform/application.ts';
import { cancellable, emitter } from '../../../../src/platform/events.ts';
import type { PresenceEvents } from '../../../../src/platform/presence.ts';
import { manualClock } from '../../../support/manual-clock.ts';

/**
 * Reduces a log line to its LOCAL_ code, so that the wording around it does not matter. A line
 * without one stays whole, as the quit witness does.
 */
const code = (line: string) => /LOCAL_\w+/.exec(line)?.[0] ?? line;

describe('the quit latch', () => {
  function make({ unlocked = false } = {}) {
    const clock = manualClock();
    const seen: string[] = [];
    const step = (name: string) => () => void seen.push(name);
    const latch = createQuitLatch({
      setTimer: (run, ms) => clock.after(ms, run),
      log: line => seen.push(code(line)),
      nothingCanRefuse: () => !unlocked,
      release: step('release'),
      holdAgain: step('hold again'),
      closeEveryWindow: step('close'),
      quit: step('quit'),
      stopAndEnd: step('end'),
    });
    return { clock, seen, latch };
  }

  it('asks the platform once for two requests', async () => {
    const { clock, seen, latch } = make();
    latch.requestQuit();
    latch.requestQuit();
    await clock.advance(0);
    expect(seen).toEqual(['quit']);
  });

  it('calls the quit off when a later listener prevented it', async () => {
    const { clock, seen, latch } = make();
    // The event is changed after beforeQuit has returned, as a later listener would do, so the
    // latch must look at the flag again afterwards and not just during the call.
    const event = { defaultPrevented: false };
    latch.beforeQuit(event);
    event.defaultPrevented = true;
    await clock.advance(0);
    expect(seen).toEqual(['release', 'hold again']);
    expect(latch.quitting()).toBe(false);
    await clock.advance(10_000);
    expect(seen).toHaveLength(2);
  });

  it('does nothing more once the quit goes on', async () => {
    const { clock, seen, latch } = make();
    latch.beforeQuit({ defaultPrevented: false });
    // One millisecond before the 4,000 at which the next tests see a held quit acted on.
    await clock.advance(3999);
    latch.willQuit();
    await clock.advance(10_000);
    expect(seen).toEqual(['release']);
  });

  it('leaves a held quit to the person while the workspace is open', async () => {
    // `unlocked` makes nothingCanRefuse answer false; the latch then logs and holds again, without
    // closing windows or asking for another quit.
    const { clock, seen, latch } = make({ unlocked: true });
    latch.beforeQuit({ defaultPrevented: false });
    await clock.advance(4000);
    expect(seen).toEqual(['release', 'LOCAL_QUIT_NOT_FINISHED', 'hold again']);
  });

  it('closes a stuck window, then ends the run once', async () => {
    const { clock, seen, latch } = make();
    latch.beforeQuit({ defaultPrevented: false });
    await clock.advance(4000);
    // The recorded `quit` raises no event, so the test plays the second before-quit itself. This
    // time the wait leads to 'end' and not to another round of closing.
    latch.beforeQuit({ defaultPrevented: false });
    await clock.advance(20_000);
    expect(seen).toEqual([
      'release',
      'LOCAL_QUIT_HELD_BY_A_WINDOW',
      'close',
      'quit',
      'release',
      'LOCAL_QUIT_LAST_RESORT',
      'end',
    ]);
  });
});

describe('the lifecycle', () => {
  function make(options: Partial<LifecycleOptions> = {}) {
    const clock = manualClock();
    const appEvents = emitter<ApplicationEvents>();
    const presence = emitter<PresenceEvents>();
    let exit = () => {};
    const log: string[] = [];
    const app = { on: appEvents.on, quit: vi.fn(), exit: vi.fn() };
    const killAllNow = vi.fn();
    let finish = () => {};
    // Stays pending until `finish` is called, so a test decides when, or whether, the programs
    // have stopped.
    const stop = vi.fn(() => new Promise<void>(resolve => (finish = resolve)));
    const binding = bindSupervisorToLifecycle({
      supervisor: { stop, killAllNow },
      app,
      presence,
      process: { on: (_, listener) => (exit = listener) },
      log: line => log.push(code(line)),
      clock,
      ...options,
    });
    /** Answers whether it was prevented. */
    const asksToQuit = () => {
      const event = cancellable();
      appEvents.tell('will-quit', event);
      return event.defaultPrevented;
    };
    return {
      appEvents,
      presence,
      asksToQuit,
      exit: () => exit(),
      clock,
      app,
      log,
      binding,
      killAllNow,
      stop,
      // Looked up at the call, because each stop puts a new resolver in `finish`; handing over the
      // variable itself would give the empty function from above.
      finish: () => finish(),
    };
  }

  it('holds the quit until everything stopped and the update was offered', async () => {
    const beforeQuit = vi.fn(async () => {});
    const run = make({ beforeQuit });
    expect(run.asksToQuit()).toBe(true);
    expect(run.asksToQuit()).toBe(true);
    expect(run.stop).toHaveBeenCalledTimes(1);
    run.finish();
    await run.clock.advance(0);
    expect(await run.binding.stopping()).toEqual({ reason: 'quit', ended: 'clean' });
    expect(beforeQuit).toHaveBeenCalledTimes(1);
    expect(run.app.quit).toHaveBeenCalledTimes(1);
    // The platform's quit comes back as another will-quit, which must now pass, or the run would
    // never end.
    expect(run.asksToQuit()).toBe(false);
    // Once the platform reports the quit, the forced exit that the next test sees must no longer
    // come.
    run.appEvents.tell('quit', 0);
    await run.clock.advance(10_000);
    run.exit();
    expect(run.app.exit).not.toHaveBeenCalled();
    expect(run.killAllNow).not.toHaveBeenCalled();
  });

  it('ends what is left at the deadline, and the process when the platform does not', async () => {
    // This witness text is not repeated: the log shows 'unread' in its place.
    const run = make({ quitWitness: () => 'windows=1 <secret>' });
    run.asksToQuit();
    // As stop never finishes, the programs are killed after 10,000 ms, and the platform then gets
    // 5,000 ms more before app.exit(0).
    await run.clock.advance(10_000);
    expect(await run.binding.stopping()).toEqual({ reason: 'quit', ended: 'deadline' });
    expect(run.killAllNow).toHaveBeenCalledTimes(1);
    await run.clock.advance(5_000);
    expect(run.app.exit).toHaveBeenCalledWith(0);
    expect(run.log).toEqual([
      'LOCAL_STOP_DEADLINE',
      'LOCAL_QUIT_ENDED_BY_EXIT',
      'quit witness: before-quit=0 will-quit=no unread',
    ]);
  });

  it('stops at the end of the session and offers no update then', async () => {
    const beforeQuit = vi.fn(async () => {});
    const run = make({ beforeQuit });
    run.presence.tell('shutdown');
    // The later will-quit is held as well but does not change the reason, which stays 'shutdown'.
    expect(run.asksToQuit()).toBe(true);
    run.finish();
    await run.clock.advance(0);
    expect(await run.binding.stopping()).toEqual({ reason: 'shutdown', ended: 'clean' });
    expect(beforeQuit).not.toHaveBeenCalled();
    expect(run.app.quit).toHaveBeenCalledTimes(1);
  });

  it('installs no update into a removed workspace', async () => {
    const beforeQuit = vi.fn(async () => {});
    const run = make({ beforeQuit, mayUpdate: () => false });
    run.asksToQuit();
    run.finish();
    await run.clock.advance(0);
    expect(beforeQuit).not.toHaveBeenCalled();
    expect(run.app.quit).toHaveBeenCalledTimes(1);
  });

  it.each(['its time', 'the session'])('aborts an update that outlasts %s', async what => {
    let signal: AbortSignal | undefined;
    const run = make({
      beforeQuit: (_, given) => {
        signal = given;
        return new Promise(() => {});
      },
    });
    run.asksToQuit();
    run.finish();
    // The update's time is up at 45,000 ms: 44,999 pass here and 1 more below. The end of the
    // session cuts it off at once, which an advance of 0 shows.
    await run.clock.advance(44_999);
    expect([signal?.aborted, run.app.quit.mock.calls]).toEqual([false, []]);
    if (what === 'the session') run.presence.tell('shutdown');
    await run.clock.advance(what === 'the session' ? 0 : 1);
    expect(signal?.aborted).toBe(true);
    expect(run.app.quit).toHaveBeenCalledTimes(1);
  });

  it('kills what is left when the process exits too early', () => {
    const run = make();
    // No clock is moved and nothing is awaited: the kill must happen within the listener, as no
    // later work runs once a process is exiting.
    run.exit();
    expect(run.killAllNow).toHaveBeenCalledTimes(1);
  });
});

it('tells in the last line what the quit waited for', () => {
  let now = 0;
  const tail = createQuitTail(() => now);
  tail.mark('before-quit');
  expect(tail.line()).toBe('ended (nothing was stopped in this run)');
  // The time is counted from here, so the earlier before-quit mark is missing from the last line.
  tail.stopped();
  const end = tail.step("the windows' parts");
  now = 12;
  end();
  // Ending a step twice changes nothing. 'Upper' leaves no entry in the line, and will-quit counts
  // from the step's end: 20 - 12 = 8 ms, after which the end takes 25 - 20 = 5 ms.
  end();
  tail.mark('Upper');
  now = 20;
  tail.mark('will-quit');
  now = 25;
  expect(tail.line()).toBe(
    "ended (25 ms after stopped; waited for: the windows' parts 12 ms, will-quit 8 ms, the end 5 ms)",
  );
});
