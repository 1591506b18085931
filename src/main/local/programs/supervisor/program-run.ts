import {
  MESSAGE,
  type Peer,
  parseChildMessage,
  type StopReason,
} from '../../../../shared/contracts/child-protocol.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { type Clock, within } from '../../../../shared/timers.ts';
import type { ChildDefinition } from '../child-definition.ts';
import { type ExitRecord, type ProcessHandle, SPAWN_FAILED } from '../process-launcher.ts';
import { type HealthWatch, watchHealth } from './health-watch.ts';

type RunPhase = 'starting' | 'ready' | 'stopping' | 'stopped';

/** What came first of a program's start. */
export type StartReport = 'ready' | 'fatal' | 'exited' | 'launch-failed';

/** How long a program is given to leave, and again after it was killed politely. */
export type EndWaits = Pick<ChildDefinition, 'stopGraceMs' | 'killGraceMs'>;

/** One process of a program, from its launch to its end. */
export type ProgramRun = ReturnType<typeof followRun>;

interface ProgramRunOptions {
  readonly handle: ProcessHandle;
  /** Wiped when the process ends. */
  readonly hopSecret: Uint8Array;
  readonly definition: ChildDefinition;
  readonly clock: Clock;
  readonly nextPingId: () => number;
  readonly onPhase: () => void;
  /** It ended by itself after it was ready. */
  readonly onCrash: () => void;
  /** It cannot go on, after it was ready. */
  readonly onFatal: (code: string) => void;
}

const MIN_FORCED_KILL_WAIT_MS = 1_000;

export function followRun({
  handle,
  hopSecret,
  definition,
  clock,
  nextPingId,
  onPhase,
  onCrash,
  onFatal,
}: ProgramRunOptions) {
  let phase: RunPhase = 'starting';
  let ready: Omit<Peer, 'hopSecret'> | null = null;
  let fatal: string | null = null;
  let health: HealthWatch | null = null;
  let reportStart: (report: StartReport) => void = () => {};
  const started = new Promise<StartReport>(resolve => {
    reportStart = resolve;
  });
  const exited = new Promise<void>(resolve => {
    handle.onExit(exit => {
      left(exit);
      resolve();
    });
  });
  handle.onMessage(hear);

  return Object.freeze({
    get phase() {
      return phase;
    },
    get pid() {
      return handle.pid;
    },
    /** It was ready once, so it may hold work to finish. */
    get served() {
      return ready !== null;
    },
    /** The code with which the program said that it cannot go on. */
    get fatal() {
      return fatal;
    },
    started,
    /** Where it listens and by which secret it knows its callers, while it is ready. */
    address: () => (phase === 'ready' ? { ...ready, hopSecret } : null),
    end,
    killNow: () => handle.kill(true),
  });

  function enter(next: RunPhase) {
    if (phase === next) return;
    phase = next;
    if (next !== 'ready') health?.stop();
    if (next === 'stopped') wipe(hopSecret);
    onPhase();
  }

  function hear(raw: unknown) {
    const message = parseChildMessage(raw);
    switch (message?.type) {
      case MESSAGE.ready: {
        if (phase !== 'starting') return;
        const { type: _, ...address } = message;
        ready = address;
        health = pings();
        enter('ready');
        reportStart('ready');
        return;
      }
      case MESSAGE.fatal:
        fatal = message.code;
        reportStart('fatal');
        if (phase === 'ready') onFatal(fatal);
        return;
      case MESSAGE.health:
        health?.answered(message.id, message.ok);
    }
  }

  function pings(): HealthWatch | null {
    if (!definition.health) return null;
    return watchHealth({
      policy: definition.health,
      clock,
      nextId: nextPingId,
      ping: id => handle.send({ type: MESSAGE.health, id }),
      // Its exit then counts as a crash.
      onUnhealthy: () => handle.kill(true),
    });
  }

  function left({ signal }: ExitRecord) {
    const crashed = phase === 'ready';
    enter('stopped');
    reportStart(signal === SPAWN_FAILED ? 'launch-failed' : 'exited');
    if (!crashed) return;
    if (fatal === null) onCrash();
    else onFatal(fatal);
  }

  async function end(reason: StopReason, { stopGraceMs, killGraceMs }: EndWaits) {
    if (phase === 'stopped') return;
    enter('stopping');
    handle.send({ type: MESSAGE.stop, reason, graceMs: stopGraceMs });
    if (await exitsWithin(stopGraceMs)) return;
    if (killGraceMs > 0) {
      handle.kill(false);
      if (await exitsWithin(killGraceMs)) return;
    }
    handle.kill(true);
    await exitsWithin(Math.max(killGraceMs, MIN_FORCED_KILL_WAIT_MS));
    enter('stopped');
  }

  async function exitsWithin(ms: number): Promise<boolean> {
    return (await within(exited, ms, { clock })).end === 'done';
  }
}
