/*
 * Plays the three programs and the front in memory, so that a LocalSupervisor can be tested
 * without real processes. `world` builds a supervisor around a pretended launcher; a message sent
 * to a handle reaches its program through the manual clock, and the program's answer goes back to
 * the listeners of that handle. A test therefore moves the clock to let things happen and then
 * reads the shared `log`, in which launches, stops, kills, upstreams and phases stand in one
 * order. `behave` is asked once per launch, so a program can fail at first and do well later.
 */
import type { ChildDefinition } from '../../../../../src/main/local/programs/child-definition.ts';
import { exitLatch } from '../../../../../src/main/local/programs/child-process-launcher.ts';
import type {
  LaunchRecord,
  ProcessHandle,
  ProcessLauncher,
} from '../../../../../src/main/local/programs/process-launcher.ts';
import {
  LocalSupervisor,
  type LocalSupervisorOptions,
} from '../../../../../src/main/local/programs/supervisor/local-supervisor.ts';
import type {
  MainMessage,
  StartMessage,
} from '../../../../../src/shared/contracts/child-protocol.ts';
import { type ManualClock, manualClock } from '../../../../support/manual-clock.ts';

/** How one launched program behaves; by default it is ready at once and leaves when told to. */
export interface Behaviour {
  /** What it says at its start. */
  readonly says?: unknown;
  readonly exitsAtOnce?: boolean;
  readonly refusesToStart?: 'throws' | 'spawn-failed';
  /** Ignores every stop message. */
  readonly deaf?: boolean;
  /** Ignores polite kills as well. */
  readonly stubborn?: boolean;
  readonly health?: (id: number) => unknown;
}

interface PretendedProgram {
  readonly name: string;
  readonly alive: boolean;
  /** What it was told at its start. */
  readonly start: StartMessage;
  say(message: unknown): void;
  print(text: string): void;
  exit(code?: number): void;
}

export const READY = { type: 'kelvora-local/ready', port: 4000 };
export const NAMES = ['engine', 'backend', 'pages'] as const;

/** The timing of the true programs, for which the tests' clock passes at once. */
export function definition(name: string, more: Partial<ChildDefinition> = {}): ChildDefinition {
  // A name outside NAMES gets index -1: no peers, and 1,000 ms for both the ready wait and the
  // stop grace. Within NAMES each program after the first has the one before it as its peer, so
  // backend (1) gets slice(0, 1), which is engine.
  const index = NAMES.indexOf(name as (typeof NAMES)[number]);
  const engine = index === 0;
  return {
    name,
    ...(engine ? { frontUpstream: false } : {}),
    peers: NAMES.slice(Math.max(0, index - 1), Math.max(0, index)),
    launch: { entry: `/app/${name}.js`, args: [], env: { HOME: '/home/x' } },
    readyTimeoutMs: [600_000, 300_000, 120_000][index] ?? 1_000,
    stopGraceMs: [60_000, 25_000, 10_000][index] ?? 1_000,
    killGraceMs: 5_000,
    restart: { maxLaunches: 3, windowMs: 600_000, initialBackoffMs: 1_000, maxBackoffMs: 15_000 },
    health: { intervalMs: 5_000, timeoutMs: 5_000, maxMisses: engine ? 22 : 3 },
    startPayload: () => ({ secrets: { own: Buffer.alloc(32, index + 1) }, settings: { name } }),
    ...more,
  };
}

export interface World {
  readonly clock: ManualClock;
  readonly supervisor: LocalSupervisor;
  /** What was done to the programs and the front, and the phases, in their order. */
  readonly log: string[];
  readonly programs: PretendedProgram[];
  current(name: string): PretendedProgram;
}

export function world(
  behave: (name: string, launch: number) => Behaviour = () => ({}),
  options: Partial<LocalSupervisorOptions> = {},
): World {
  const clock = manualClock();
  const log: string[] = [];
  const programs: PretendedProgram[] = [];
  let phase = 'idle';

  const launcher: ProcessLauncher = { kind: 'pretended', launch };
  function launch({ name }: LaunchRecord): ProcessHandle {
    // Counted before this launch joins the list, so the first launch asks `behave` with 0. A
    // launch that throws is not added and leaves the count as it was.
    const launches = programs.filter(program => program.name === name).length;
    const does = behave(name, launches);
    log.push(`launch ${name}`);
    if (does.refusesToStart === 'throws') throw new Error();
    const latch = exitLatch();
    const hearers: ((message: unknown) => void)[] = [];
    const readers: ((stream: 'stdout', chunk: Uint8Array) => void)[] = [];
    let start: StartMessage | null = null;
    const program: PretendedProgram = {
      name,
      get alive() {
        return !latch.settled();
      },
      // Throws until the start message was heard, so that a test which reads it too early fails
      // with the program's name.
      get start() {
        if (start === null) throw new Error(`${name} was told nothing`);
        return start;
      },
      say: message => {
        for (const hear of hearers) hear(message);
      },
      print: text => {
        for (const read of readers) read('stdout', Buffer.from(text));
      },
      exit: (code = 0) => latch.settle({ code, signal: null }),
    };
    const hear = (message: MainMessage) => {
      if (message.type === 'kelvora-local/start') {
        start = message;
        // The key itself is looked for, so `says: null` really sends null; a `??` would fall back
        // to READY.
        if (does.exitsAtOnce) program.exit(1);
        else program.say('says' in does ? does.says : READY);
      } else if (message.type === 'kelvora-local/stop') {
        log.push(`stop ${name}: ${message.reason}, ${message.graceMs} ms`);
        if (!does.deaf) program.exit();
      } else if (message.type === 'kelvora-local/health') {
        program.say(does.health ? does.health(message.id) : { ...message, ok: true });
      }
    };
    programs.push(program);
    // Reached by 'spawn-failed' alone, since 'throws' has already left. The caller still gets a
    // handle, but its program is dead from the start and `send` answers false.
    if (does.refusesToStart) latch.settle({ code: null, signal: 'spawn-failed' });
    return {
      pid: 100 + programs.length,
      send(message) {
        if (latch.settled()) return false;
        // Copied at once, as the port does, and answered later.
        const copy = structuredClone(message) as MainMessage;
        // The program may have exited between the sending and the hearing, and then the message is
        // dropped.
        clock.after(0, () => latch.settled() || hear(copy));
        return true;
      },
      onMessage: listener => hearers.push(listener),
      onExit: latch.onExit,
      onOutput: listener => readers.push(listener),
      kill(force) {
        if (latch.settled()) return;
        log.push(`${force ? 'force' : 'kill'} ${name}`);
        // A polite kill is logged but leaves a stubborn program alive; force ends it in either
        // case.
        if (force || !does.stubborn) clock.after(0, () => program.exit(9));
      },
    };
  }

  const supervisor = new LocalSupervisor({
    children: NAMES.map(name => definition(name)),
    launcher,
    clock,
    hasSingleInstanceLock: () => true,
    front: {
      // Taking an upstream away, with no target, leaves no line in the log.
      setUpstream: (name, target) => target && log.push(`upstream ${name} ${target.port}`),
      open: () => log.push('open'),
    },
    onState: state => {
      if (state.phase !== phase) log.push(`= ${state.phase}`);
      phase = state.phase;
    },
    ...options,
  });
  return {
    clock,
    supervisor,
    log,
    programs,
    current(name) {
      const program = programs.findLast(launched => launched.name === name);
      if (!program) throw new Error(`${name} was never launched`);
      return program;
    },
  };
}
