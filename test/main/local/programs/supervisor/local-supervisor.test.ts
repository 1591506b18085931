/*
 * Runs the supervisor over pretended programs and a manual clock, so that minutes of waiting pass
 * at once. Tests start the group, advance the clock, let a program exit, speak or stay silent, and
 * compare one log of launches, stops and phases in order. Since start and stop settle only as that
 * clock moves, their promises are taken first and awaited after the advance. The last test repeats
 * this with seeded random accidents and checks what must hold after all of them.
 */
import { describe, expect, it } from 'vitest';
import { LocalSupervisor } from '../../../../../src/main/local/programs/supervisor/local-supervisor.ts';
import { LocalShellError } from '../../../../../src/main/local/vault/shell-error.ts';
import { type Behaviour, definition, NAMES, READY, world } from './pretended-programs.ts';

const FATAL = { type: 'kelvora-local/fatal', code: 'LOCAL_ENGINE_NO_SPACE' };
const MINUTE = 60_000;

/**
 * The log from the backend's launch on. A first start and a restart share it, because the engine
 * has no upstream and may keep running. Lines with an equals sign are phases.
 */
const BACKEND_AND_PAGES = [
  'launch backend',
  'upstream backend 4000',
  'launch pages',
  'upstream pages 4000',
  'open',
  '= running',
];

/** Only the named program behaves so, every time. */
const only =
  (name: string, behaviour: Behaviour) =>
  (launched: string): Behaviour =>
    launched === name ? behaviour : {};

describe('a start', () => {
  it('launches one after another, each knowing its ready peers, and opens the front', async () => {
    const payload = Buffer.alloc(32, 7);
    const children = NAMES.map(name => definition(name));
    children[0] = definition('engine', {
      startPayload: () => ({ secrets: { database: payload } }),
    });
    const { clock, supervisor, log, current } = world(undefined, { children });
    const started = supervisor.start();
    await clock.advance(1_000);
    expect(await started).toBe('running');
    expect(log).toEqual(['= starting', 'launch engine', ...BACKEND_AND_PAGES]);
    const [engine, backend] = [current('engine').start, current('backend').start];
    expect(engine).toMatchObject({ protocol: 1, child: 'engine', settings: {}, peers: {} });
    expect(engine.secrets).toMatchObject({ database: new Uint8Array(32).fill(7) });
    // The engine received 32 bytes of 7, yet the caller's buffer is now all zeros: the supervisor
    // wipes a payload after handing it over.
    expect(payload).toEqual(Buffer.alloc(32));
    const { hop } = engine.secrets;
    expect(hop.some(byte => byte !== 0)).toBe(true);
    // A caller gets the port of its ready peer together with the very hop secret that this peer
    // was started with.
    expect(backend.peers).toEqual({ engine: { port: 4000, hopSecret: hop } });
    // The clock stands still here, so a second start must answer from the present state without
    // launching.
    expect(await supervisor.start()).toBe('running');
  });

  it('is refused to a second copy, then to a stopped supervisor', async () => {
    const { supervisor } = world();
    await supervisor.stop();
    await expect(supervisor.start()).rejects.toMatchObject({ code: 'LOCAL_SUPERVISOR_STOPPED' });
    const second = world(undefined, { hasSingleInstanceLock: () => false });
    // This supervisor is stopped as well, yet the error names the second copy, so the lock is
    // checked first.
    await second.supervisor.stop();
    await expect(second.supervisor.start()).rejects.toMatchObject({ code: 'LOCAL_SECOND_COPY' });
  });

  it('fails with the code for which the front stays shut, and leaves no program behind', async () => {
    // The front is no program, but its failure is reported in the same shape, under the name
    // 'front' and with the error's code as reason. All three programs are stopped, not failed.
    const open = () => {
      throw new LocalShellError('LOCAL_FRONT_NOT_LOOPBACK');
    };
    const { clock, supervisor } = world(undefined, { front: { setUpstream: () => {}, open } });
    const started = supervisor.start();
    await clock.advance(10_000);
    expect(await started).toBe('failed');
    expect(supervisor.state()).toMatchObject({
      failure: { child: 'front', reason: 'LOCAL_FRONT_NOT_LOOPBACK' },
      children: NAMES.map(() => ({ state: 'stopped' })),
    });
  });

  it('needs distinct names and peers that start before their callers', () => {
    // Returns a function because toThrow must run the constructor itself. A launch during
    // construction would fail the test.
    const made =
      (...children: ReturnType<typeof definition>[]) =>
      () =>
        new LocalSupervisor({
          children,
          launcher: { kind: '', launch: () => expect.fail() },
          hasSingleInstanceLock: () => true,
        });
    expect(made(definition('engine'), definition('engine'))).toThrow(
      'Duplicate or empty process name: engine',
    );
    expect(made(definition('backend'), definition('engine'))).toThrow(
      'backend may only call processes started before it.',
    );
  });
});

describe('a group that cannot start', () => {
  // The last two columns are the launches used and the milliseconds until the group fails. Three
  // launches have two pauses between them, 3 000 ms in all. Pages that are never ready add three
  // waits of two minutes, which makes 363 000 ms. A fatal message ends the group at its first
  // launch, without a pause.
  it.each<[string, string, Behaviour, string, number, number]>([
    ['never ready', 'pages', { says: null }, 'never-ready', 3, 3 * 2 * MINUTE + 3_000],
    ['exits at once', 'backend', { exitsAtOnce: true }, 'crashed-repeatedly', 3, 3_000],
    ['is not started', 'pages', { refusesToStart: 'throws' }, 'launch-failed', 3, 3_000],
    ['never was', 'pages', { refusesToStart: 'spawn-failed' }, 'launch-failed', 3, 3_000],
    ['cannot go on', 'engine', { says: FATAL }, 'fatal:LOCAL_ENGINE_NO_SPACE', 1, 0],
  ])('as a program %s', async (_, name, behaviour, reason, launches, after) => {
    const { clock, supervisor, log, programs } = world(only(name, behaviour));
    const started = supervisor.start();
    if (after > 0) {
      // One millisecond before the end the group must still be trying, so both an early and a late
      // failure are caught.
      await clock.advance(after - 1);
      expect(supervisor.state().phase).toBe('starting');
    }
    await clock.advance(1);
    expect(await started).toBe('failed');
    expect(supervisor.state().failure).toEqual({ child: name, reason, launches });
    expect(programs.filter(program => program.alive)).toEqual([]);
    const states = supervisor.state().children.map(child => child.state);
    // Only the culprit is marked failed, although the others were ended along with it.
    expect(states.filter(state => state === 'failed')).toHaveLength(1);

    // A retry gets the full number of launches again, as if nothing had been used up.
    const before = log.filter(line => line === `launch ${name}`).length;
    void supervisor.retry();
    await clock.advance(after + 1);
    expect(log.filter(line => line === `launch ${name}`)).toHaveLength(before + launches);
  });

  // The secret is found in hex though it is known as bytes. The key of 3s is not among the known
  // secrets and is refused all the same, and the variable's name counts in small letters too.
  it.each([
    ['a known secret in its environment', { env: { X: Buffer.alloc(32, 9).toString('hex') } }],
    ['a key in its arguments', { args: [`--key=${Buffer.alloc(32, 3).toString('base64')}`] }],
    ['a variable that changes its code', { env: { node_options: '--require=x' } }],
  ])('as its launch would carry %s', async (_, launch) => {
    const pages = definition('pages');
    const children = [
      definition('engine'),
      definition('backend'),
      { ...pages, launch: { ...pages.launch, ...launch } },
    ];
    const { clock, supervisor, log } = world(undefined, {
      children,
      knownSecrets: () => [Buffer.alloc(32, 9)],
    });
    void supervisor.start();
    await clock.advance(1_000);
    // The check comes before the launch, so the count is 0, and no second attempt follows.
    expect(supervisor.state().failure).toEqual({
      child: 'pages',
      reason: 'launch-refused',
      launches: 0,
    });
    expect(log).not.toContain('launch pages');
  });

  it('goes on as long as its ready waits outlast what the budget counts', async () => {
    const { clock, supervisor, programs } = world(only('engine', { says: null }));
    void supervisor.start();
    await clock.advance(61 * MINUTE);
    // Seven launches in 61 minutes lie roughly ten minutes apart and do not exhaust the budget.
    // The pages above fail after three launches in about six minutes.
    expect(programs).toHaveLength(7);
    expect(supervisor.state().phase).toBe('starting');
  });
});

describe('a program that fails while the group runs', () => {
  const running = async (...given: Parameters<typeof world>) => {
    const made = world(...given);
    void made.supervisor.start();
    await made.clock.advance(100);
    expect(made.supervisor.state().phase).toBe('running');
    // Emptied in place, because the pretended world goes on writing to this same array. What
    // follows holds only the effects of the test.
    made.log.length = 0;
    return made;
  };
  // What the log shows when the backend is lost: pages depends on it and is stopped first, then
  // both are launched again. The engine does not appear, since it started earlier and keeps
  // running.
  const RESTARTED = ['= recovering', 'stop pages: dependency, 10000 ms', ...BACKEND_AND_PAGES];

  it('is restarted with all that started after it', async () => {
    const { clock, log, current } = await running();
    current('backend').exit(1);
    await clock.advance(999);
    // Pages is stopped at once, but at 999 ms the pause before the relaunch is not over.
    expect(log).toEqual(RESTARTED.slice(0, 2));
    await clock.advance(1_001);
    expect(log).toEqual(RESTARTED);
  });

  it('is killed and restarted when it misses three answers in a row', async () => {
    // Answers by id, counted from 1. Ids 1 and 2 are misses, 3 clears the count, and 4, 5 and 6
    // are three in a row, where null counts as a miss like false. The relaunched backend gets no
    // such list and stays well.
    const answers = [false, false, true, false, false, null, true];
    const health = (id: number) => ({ type: 'kelvora-local/health', id, ok: answers[id - 1] });
    const { clock, log } = await running((name, launch) =>
      name === 'backend' && launch === 0 ? { health } : {},
    );
    await clock.advance(34_000);
    expect(log).toEqual([]);
    await clock.advance(5_000);
    // The backend is forced at once, without being asked to stop; pages still gets its ordinary
    // stop.
    expect(log).toEqual(['force backend', ...RESTARTED]);
  });

  it('gives the group up when it says that it cannot go on', async () => {
    const { clock, supervisor, log, current } = await running();
    current('backend').say(FATAL);
    await clock.advance(100);
    // No recovery is tried. The group is stopped backwards, including the backend that reported
    // the error, and each program gets its own grace.
    expect(log).toEqual([
      'stop pages: failed, 10000 ms',
      'stop backend: failed, 25000 ms',
      'stop engine: failed, 60000 ms',
      '= failed',
    ]);
    expect(supervisor.state().failure?.reason).toBe('fatal:LOCAL_ENGINE_NO_SPACE');
  });

  it('does not wait for a later one that is just starting', async () => {
    // The first pages program never becomes ready and would be waited for two minutes. Running
    // again within five seconds means that this wait was dropped when the engine left.
    const made = world((name, launch) => (name === 'pages' && launch === 0 ? { says: null } : {}));
    void made.supervisor.start();
    await made.clock.advance(100);
    made.current('engine').exit(1);
    await made.clock.advance(5_000);
    expect(made.supervisor.state().phase).toBe('running');
  });

  it.each<[string, unknown, string, number]>([
    ['is restarted', null, 'running', 3],
    ['stays ended when the group is given up', FATAL, 'failed', 0],
  ])('while another is slow to leave %s', async (_, says, phase, alive) => {
    const { clock, supervisor, programs, current } = await running((name, launch) =>
      name === 'pages' && launch === 0 ? { deaf: true } : {},
    );
    if (says) current('engine').say(says);
    else current('engine').exit(1);
    await clock.advance(100);
    // Pages is deaf and still within its 10 s of grace, so this second loss falls into a recovery
    // or a shutdown already under way. It must not cause a double launch in the first case nor any
    // launch in the second.
    current('backend').exit(1);
    await clock.advance(MINUTE);
    expect(supervisor.state().phase).toBe(phase);
    expect(programs.filter(program => program.alive)).toHaveLength(alive);
  });

  it('may be started again by whoever hears of the failure', async () => {
    // The type is written out because made is used inside its own initializer, where TypeScript
    // cannot infer it.
    const made: ReturnType<typeof world> = world(
      (name, launch) => (name === 'pages' && launch < 3 ? { exitsAtOnce: true } : {}),
      {
        onState: state => {
          // Retry is called from within the supervisor's own notification. Pages uses up its three
          // launches, and the fourth, launch 3, succeeds. The promise of the first start then
          // gives 'running', not 'failed'.
          if (state.phase === 'failed') void made.supervisor.retry();
        },
      },
    );
    const started = made.supervisor.start();
    await made.clock.advance(MINUTE);
    expect(await started).toBe('running');
  });
});

describe('a stop', () => {
  it('goes backwards and kills what does not leave', async () => {
    const { clock, supervisor, log } = world(only('backend', { deaf: true, stubborn: true }));
    void supervisor.start();
    await clock.advance(100);
    log.length = 0;
    const stopped = supervisor.stop();
    // A second stop joins the first one: it gets the same promise, and its reason is dropped, as
    // the log goes on to say quit.
    expect(supervisor.stop('failed')).toBe(stopped);
    // One millisecond short of the backend's 25 000 ms nothing harsher than a request has
    // happened, and the engine is not yet asked, because its caller is still alive.
    await clock.advance(24_999);
    expect(log).toEqual([
      '= stopping',
      'stop pages: quit, 10000 ms',
      'stop backend: quit, 25000 ms',
    ]);
    await clock.advance(10_000);
    await stopped;
    // The first three lines were checked above. A stubborn program outlives the plain kill as
    // well, so the forced one follows before the engine's turn.
    expect(log.slice(3)).toEqual([
      'kill backend',
      'force backend',
      'stop engine: quit, 60000 ms',
      '= stopped',
    ]);
  });

  it('shares a short time out, so that the engine always gets the most of it', async () => {
    const { clock, supervisor, log } = world(() => ({ deaf: true, stubborn: true }));
    void supervisor.start();
    await clock.advance(100);
    // All three hold out to the end here, and the whole stop must still fit into 30 000 ms instead
    // of the usual 10, 25 and 60 s.
    const stopped = supervisor.stop('quit', 30_000);
    await clock.advance(30_000);
    await stopped;
    // Each stop line yields its name and its grace, so names stand at even places and the last
    // item is the engine's grace. Lines that do not match yield nothing.
    const graces = log.flatMap(line => /^stop (\w+): quit, (\d+) ms$/.exec(line)?.slice(1) ?? []);
    expect(graces.filter((_, at) => at % 2 === 0)).toEqual(['pages', 'backend', 'engine']);
    expect(Number(graces.at(-1))).toBeGreaterThan(15_000);
  });

  it.each([
    ['a start', { says: null }, 10],
    ['a back-off', { exitsAtOnce: true }, 500],
  ])('cuts %s short', async (_, behaviour, after) => {
    const { clock, supervisor, programs } = world(only('engine', behaviour));
    const started = supervisor.start();
    // After 10 ms the engine is still being waited for; after 500 ms it has exited and the pause
    // before its relaunch is running. Stop must end either wait within 10 ms.
    await clock.advance(after);
    const stopped = supervisor.stop();
    await clock.advance(10);
    await stopped;
    expect(['stopping', 'stopped']).toContain(await started);
    // The pause that was cut short must not lead to a second launch.
    expect(programs).toHaveLength(1);
    expect(programs.every(program => !program.alive)).toBe(true);
  });

  it('as a last resort leaves nothing alive and starts nothing again', async () => {
    const { clock, supervisor, programs, log } = world();
    void supervisor.start();
    await clock.advance(100);
    supervisor.killAllNow();
    await clock.advance(MINUTE);
    expect(programs.filter(program => program.alive)).toEqual([]);
    // The three launches are those of the start. The exits caused by the kill must not be taken
    // for failures to recover from.
    expect(log.filter(line => line.startsWith('launch'))).toHaveLength(3);
  });
});

it('shows what a program writes without the secrets it was given', async () => {
  const lines: string[] = [];
  const { clock, supervisor, current } = world(undefined, {
    onOutputLine: (name, line) => lines.push(`${name}: ${line}`),
  });
  void supervisor.start();
  await clock.advance(100);
  const { hop } = current('backend').start.secrets;
  // The secret is printed as hex, not as the bytes that were handed over, and must still be found.
  // The second line has no end yet, so only the first is passed on.
  current('backend').print(`key ${Buffer.from(hop).toString('hex')}\nhalf a li`);
  expect(lines).toEqual(['backend: key [redacted]']);
  current('backend').exit(1);
  await clock.advance(5_000);
  // The exit closed the half line, so the text of the next backend starts a new one. The kept
  // output spans both launches.
  current('backend').print('next\n');
  expect(supervisor.outputOf('backend')).toEqual(['key [redacted]', 'half a li', 'next']);
});

/** Numbers that look random and are the same at every run. */
function numbers(seed: number) {
  let state = seed;
  return (below: number) => {
    // The largest product is about 1.04e14, well below 2^53, so the arithmetic stays exact. Seed 1
    // gives 48271 first, and next(8) then returns 7.
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

// Seeds run from 1 to 40, because a state of 0 would stay 0 for ever.
it.each(Array.from({ length: 40 }, (_, seed) => seed + 1))(
  'comes back or says why after any row of accidents (%i)',
  async seed => {
    const next = numbers(seed);
    // The empty behaviour stands three times, so three of eight launches go well and groups do
    // recover between accidents.
    const behaviours: readonly Behaviour[] = [
      {},
      {},
      {},
      { exitsAtOnce: true },
      { says: null },
      { deaf: true },
      { says: READY, health: () => null },
      { refusesToStart: 'spawn-failed' },
    ];
    const { clock, supervisor, programs } = world(() => behaviours[next(behaviours.length)] ?? {});
    // A relaunch must wait until the old program of that name is gone, so two alive at once is an
    // error at any moment.
    const livingTwice = () =>
      NAMES.some(name => programs.filter(each => each.name === name && each.alive).length > 1);
    void supervisor.start();
    for (let accident = 0; accident < 12; accident += 1) {
      // The inner draw picks a scale and the outer one a time below it, so accidents fall within
      // starts, pauses and calm running alike.
      await clock.advance(next([100, 5_000, 30_000][next(3)] ?? 0));
      const victim = programs[next(programs.length)];
      // Three draws in four end the victim, one in 24 makes it fatal, and the rest do nothing. The
      // victim may be long dead, which must do no harm either.
      if (next(4) > 0) victim?.exit(1);
      else if (next(6) === 0) victim?.say(FATAL);
      expect(livingTwice()).toBe(false);
    }
    // Once nothing is in flight any more, all run or none does.
    for (let wait = 0; wait < 200; wait += 1) {
      if (['running', 'failed'].includes(supervisor.state().phase)) break;
      await clock.advance(MINUTE);
    }
    const { phase, failure } = supervisor.state();
    expect(programs.filter(program => program.alive)).toHaveLength(phase === 'running' ? 3 : 0);
    // A failure is reported exactly when the group is down; a later recovery must clear it.
    expect(failure === undefined).toBe(phase === 'running');
    const stopped = supervisor.stop();
    // Five minutes exceed the full graces of 10, 25 and 60 s together, so even deaf programs are
    // gone by then.
    await clock.advance(5 * MINUTE);
    await stopped;
    expect(programs.some(program => program.alive)).toBe(false);
    // A timer left over could still act on a group that has been stopped.
    expect(clock.waiting).toBe(0);
  },
);
