import type { Peer, Peers, StopReason } from '../../../../shared/contracts/child-protocol.ts';
import { type Clock, wait, within } from '../../../../shared/timers.ts';
import { ScrubbedLineCollector } from '../../log/scrubber/scrubbed-line-collector.ts';
import type { RestartPolicy } from '../child-definition.ts';
import type { ProcessHandle } from '../process-launcher.ts';
import { launchProgram, type ProgramLaunchOptions } from './program-launch.ts';
import { type EndWaits, followRun, type ProgramRun, type StartReport } from './program-run.ts';
import type { FailureReason, ProgramState, ProgramView, SpentReason } from './supervisor-state.ts';

type StartEnd =
  | { readonly end: 'ready' }
  | { readonly end: 'cut' }
  | { readonly end: 'failed'; readonly reason: FailureReason };

/** One program over all its launches. */
export type SupervisedProgram = ReturnType<typeof supervisedProgram>;

interface SupervisedProgramOptions
  extends Pick<
    ProgramLaunchOptions<ProgramRun>,
    'definition' | 'launcher' | 'scrubber' | 'knownSecrets'
  > {
  readonly clock: Clock;
  readonly onChange: () => void;
  /** Where it listens from now on, or null when it does so no more. */
  readonly onAddress: (address: Peer | null) => void;
  /** It ended by itself after it was ready. */
  readonly onCrash: () => void;
  /** It cannot go on, after it was ready. */
  readonly onFatal: (reason: FailureReason) => void;
  readonly onOutputLine: (line: string) => void;
}

const STARTING_CHILD_STOP_GRACE_MS = 1_000;

export function supervisedProgram({
  clock,
  onChange,
  onAddress,
  onCrash,
  onFatal,
  onOutputLine,
  ...launching
}: SupervisedProgramOptions) {
  const { definition, scrubber } = launching;
  const budget = restartBudget(definition.restart, clock);
  const output = new ScrubbedLineCollector(scrubber, { onLine: onOutputLine });
  /** A program that never said it is ready has nothing to finish. */
  const neverServed: EndWaits = {
    stopGraceMs: Math.min(STARTING_CHILD_STOP_GRACE_MS, definition.stopGraceMs),
    killGraceMs: 0,
  };
  let run: ProgramRun | null = null;
  /** The state while no process runs. */
  let rest: Exclude<ProgramState, 'starting' | 'ready' | 'stopping'> = 'idle';
  let lastAttempt: SpentReason = 'crashed-repeatedly';
  let pings = 0;

  return Object.freeze({
    definition,
    view,
    outputLines: () => output.lines(),
    /** Where it listens, while it is ready. */
    address: () => run?.address() ?? null,
    /** Launches until the program is ready, its launches are used up or the signal cuts it short. */
    start,
    /** The share, up to 1, is how much of its usual time the program gets to leave. */
    stop,
    killNow: () => run?.killNow(),
    /** The group is given up because of this program. */
    giveUp: () => restAs('failed'),
    /** All launches are allowed again. */
    renew() {
      budget.refill();
      lastAttempt = 'crashed-repeatedly';
      if (rest === 'failed') restAs('stopped');
    },
  });

  function view(): ProgramView {
    const live = run !== null && run.phase !== 'stopped' ? run : null;
    return Object.freeze({
      name: definition.name,
      state: live?.phase ?? rest,
      ...(live?.pid === undefined ? {} : { pid: live.pid }),
      launches: budget.launches,
    });
  }

  function restAs(state: typeof rest) {
    if (rest === state) return;
    rest = state;
    onChange();
  }

  async function start(peers: () => Peers, cut: AbortSignal): Promise<StartEnd> {
    while (!cut.aborted) {
      const backoff = budget.nextWait();
      if (backoff === null) return { end: 'failed', reason: lastAttempt };
      if (backoff > 0) {
        restAs('backoff');
        if (!(await wait(clock, backoff, cut))) break;
      }
      const launched = launchProgram({ ...launching, peers: peers(), follow });
      if (launched === 'refused') return { end: 'failed', reason: 'launch-refused' };
      budget.noteLaunch();
      rest = 'stopped';
      onChange();
      if (launched === 'failed') {
        lastAttempt = 'launch-failed';
        continue;
      }
      const report = await within(launched.started, definition.readyTimeoutMs, {
        clock,
        signal: cut,
      });
      if (report.end === 'aborted') break;
      if (report.end === 'done' && report.value === 'ready') return { end: 'ready' };
      lastAttempt = attemptOf(report.end === 'late' ? 'late' : report.value);
      await launched.end('failed', definition);
      if (launched.fatal !== null && !cut.aborted) {
        return { end: 'failed', reason: `fatal:${launched.fatal}` };
      }
    }
    return { end: 'cut' };
  }

  function follow(handle: ProcessHandle, hopSecret: Uint8Array): ProgramRun {
    // What the last process left unfinished is no beginning of this one's first line.
    output.flush();
    handle.onOutput((stream, chunk) => output.push(chunk, stream));
    const followed = followRun({
      handle,
      hopSecret,
      definition,
      clock,
      nextPingId: () => {
        pings += 1;
        return pings;
      },
      onPhase() {
        onAddress(run?.address() ?? null);
        onChange();
      },
      onCrash() {
        lastAttempt = 'crashed-repeatedly';
        onCrash();
      },
      onFatal: code => onFatal(`fatal:${code}`),
    });
    run = followed;
    return followed;
  }

  async function stop(reason: StopReason, share: number) {
    await run?.end(reason, inPart(run.served ? definition : neverServed, share));
    if (rest === 'backoff') restAs('stopped');
    output.flush();
  }
}

function inPart({ stopGraceMs, killGraceMs }: EndWaits, share: number): EndWaits {
  return {
    stopGraceMs: Math.floor(stopGraceMs * share),
    killGraceMs: Math.floor(killGraceMs * share),
  };
}

function attemptOf(report: StartReport | 'late'): SpentReason {
  if (report === 'late') return 'never-ready';
  return report === 'launch-failed' ? report : 'crashed-repeatedly';
}

function restartBudget(
  { maxLaunches, windowMs, initialBackoffMs, maxBackoffMs }: RestartPolicy,
  clock: Clock,
) {
  let launches: readonly number[] = [];
  return Object.freeze({
    /** Launches that still count. */
    get launches() {
      return launches.length;
    },
    /** How long the next launch must wait; null when no more are allowed for now. */
    nextWait() {
      const now = clock.elapsed();
      launches = launches.filter(at => now - at < windowMs);
      if (launches.length >= maxLaunches) return null;
      if (launches.length === 0) return 0;
      return Math.min(maxBackoffMs, initialBackoffMs * 2 ** (launches.length - 1));
    },
    noteLaunch() {
      launches = [...launches, clock.elapsed()];
    },
    refill() {
      launches = [];
    },
  });
}
