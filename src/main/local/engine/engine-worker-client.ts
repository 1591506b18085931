/*
 * Runs engine operations one at a time in a separate process, which is reused while work keeps
 * coming and told to end after a short idle time. A queued operation fetches its keys, starts or
 * reuses the worker, sends one message and waits on a promise that the worker's answer, its exit
 * or a stop settles. One field holds the worker that the next operation may use; it is cleared
 * before a worker is ended. Late events of such a worker then touch only its own record and not
 * its successor.
 */
import {
  type Amounts,
  ENGINE_WORK_MESSAGE,
  ENGINE_WORK_SECRETS,
  type EngineKeyName,
  type EngineOperation,
  type EnginePhase,
  type EngineStep,
  parseWorkerMessage,
  type WorkMessage,
  type WorkProgress,
} from '../../../shared/contracts/engine-work.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { serialQueue } from '../../../shared/queues.ts';
import { wipe } from '../../../shared/secret-bytes.ts';
import { type Fields, isBytes } from '../../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import { pathRules } from '../../utils/path-rules.ts';
import { SecretScrubber } from '../log/scrubber/secret-scrubber.ts';
import {
  type ExitRecord,
  type ProcessHandle,
  type ProcessLauncher,
  SPAWN_FAILED,
} from '../programs/process-launcher.ts';
import { launchCarriesSecret } from '../programs/supervisor/program-launch.ts';
import {
  EngineWorkError,
  LOCAL_ENGINE_CONFIG_INVALID,
  LOCAL_ENGINE_WORKER_ENDED,
} from './engine-work-error.ts';

/** How long a worker waits for another operation before it is told to end. */
const IDLE_MS = 1500;
/**
 * Counted from an end message that was delivered; a worker still alive after these five seconds is
 * killed.
 */
const END_GRACE_MS = 5000;

export interface EngineWorkerOptions {
  readonly launcher: ProcessLauncher;
  readonly entry: string;
  readonly environment: Readonly<Record<string, string>>;
  readonly log?: Log | undefined;
  readonly clock?: Clock | undefined;
}

/**
 * Names may be missing, but a name that is present must hold bytes.
 */
export type WorkKeys = Readonly<Partial<Record<EngineKeyName, Uint8Array>>>;

export interface WorkCallbacks {
  readonly phase?: ((progress: Readonly<{ phase: EnginePhase }> & Amounts) => void) | undefined;
  readonly step?: ((progress: Readonly<{ step: EngineStep }> & Amounts) => void) | undefined;
  readonly bytes?: ((done: number, total: number) => void) | undefined;
}

interface Running {
  /**
   * Messages that carry another id are dropped.
   */
  readonly id: number;
  readonly callbacks: WorkCallbacks;
  done(result: Fields): void;
  failed(error: EngineWorkError): void;
}

interface Worker {
  readonly handle: ProcessHandle;
  readonly startedFor: EngineOperation;
  /**
   * Set by the first message of whatever kind, so the start is logged once and only when the
   * worker has really spoken.
   */
  announced: boolean;
  exited: boolean;
  /**
   * Marks an end that this side wanted, so that the exit is not logged as a surprise.
   */
  ending: boolean;
  /**
   * Emptied before the promise is settled, so an answer followed by an exit cannot settle it
   * twice.
   */
  current: Running | null;
  /**
   * Holds one timer at a time: first the idle one, later the grace period before the kill.
   */
  cancelTimer: () => void;
}

/** Runs the engine's long operations one by one in a process that lives only while it has work. */
export class EngineWorkerClient {
  #worker: Worker | null = null;
  readonly #queue = serialQueue();
  /**
   * Counts on across workers, so an id is not used again when a new process starts.
   */
  #nextId = 0;
  #stopped = false;
  readonly #options;

  constructor({ log = () => {}, clock = systemClock, ...given }: EngineWorkerOptions) {
    this.#options = { ...given, log, clock };
  }

  /** The keys are asked for when the operation's turn comes, and wiped once they are sent. */
  run(
    operation: EngineOperation,
    secrets: () => WorkKeys | Promise<WorkKeys>,
    settings: Fields,
    callbacks: WorkCallbacks = {},
    signal?: AbortSignal,
  ): Promise<Fields> {
    return this.#queue.run(async () => {
      // Checked before the keys are asked for, so that none are made for an operation that cannot
      // run.
      this.#requireRunning();
      const keys = await secrets();
      try {
        return await this.#runNow(operation, keys, settings, callbacks, signal);
      } finally {
        // Also covers the paths that throw before the wipe in #runNow, such as a key that is not
        // allowed or a failed launch.
        wipe(...Object.values(keys).filter(isBytes));
      }
    });
  }

  /** Ends an idle worker now; a busy one ends after its operation. */
  release(): void {
    // If an operation is still waiting for its keys, the worker counts as idle and ends; that
    // operation then starts a new one.
    if (this.#worker && !this.#worker.current) this.#endWorker(this.#worker);
  }

  /** The shell stops: the operation under way fails at once and no other is run. */
  stop(): void {
    // Set first: operations still in the queue fail on it when their turn comes.
    this.#stopped = true;
    const worker = this.#worker;
    if (!worker) return;
    // With the worker gone from the field, #idleAfter sets no timer for it when the failed
    // operation unwinds.
    this.#forget(worker);
    worker.ending = true;
    worker.cancelTimer();
    const { current } = worker;
    // Taken out before the kill, so that #onExit finds no operation left to fail.
    worker.current = null;
    safely(() => worker.handle.kill(true), undefined);
    if (!current) return;
    this.#log('the engine worker was ended with the shell before it answered');
    current.failed(workerEnded());
  }

  #log(line: string): void {
    safely(() => this.#options.log(line), undefined);
  }

  #requireRunning(): void {
    if (this.#stopped) throw workerEnded();
  }

  async #runNow(
    operation: EngineOperation,
    keys: WorkKeys,
    settings: Fields,
    callbacks: WorkCallbacks,
    signal: AbortSignal | undefined,
  ): Promise<Fields> {
    const allowed: readonly string[] = ENGINE_WORK_SECRETS[operation];
    // Refuses keys the operation has no use for. A missing key is not noticed here, since only the
    // entries present are checked.
    if (!Object.entries(keys).every(([name, key]) => allowed.includes(name) && isBytes(key))) {
      throw new EngineWorkError({ code: LOCAL_ENGINE_CONFIG_INVALID });
    }
    // The stop may have come while the keys were made.
    this.#requireRunning();
    // Must come before the wipe below, because a new launch is compared with the real key bytes.
    const worker = this.#workerNow(operation, Object.values(keys));
    this.#nextId += 1;
    const id = this.#nextId;
    // The executor runs at once, so the operation is registered before the message leaves and no
    // answer can come too early.
    const answer = new Promise<Fields>((done, failed) => {
      worker.current = { id, callbacks, done, failed };
    });
    // A signal that is already aborted fires no further event, so the message itself has to say
    // so.
    const message: WorkMessage = {
      type: ENGINE_WORK_MESSAGE.work,
      protocol: 1,
      id,
      operation,
      secrets: keys,
      settings,
      ...(signal?.aborted ? { cancelled: true } : {}),
    };
    const sent = worker.handle.send(message);
    // The message holds these same arrays, so nothing may need them once send has returned.
    wipe(...Object.values(keys));
    if (!sent) {
      worker.current = null;
      this.#forget(worker);
      // It may live on without ever hearing of an end.
      worker.handle.kill(true);
      throw workerEnded();
    }
    // This only asks. The promise still waits for the worker's answer or exit, so an operation
    // that was almost done may yet succeed.
    const cancel = () => worker.handle.send({ type: ENGINE_WORK_MESSAGE.cancel, id });
    if (!signal?.aborted) signal?.addEventListener('abort', cancel, { once: true });
    try {
      return await answer;
    } finally {
      // A signal can outlive the operation; a later abort would otherwise send a cancel for an id
      // that is finished.
      signal?.removeEventListener('abort', cancel);
      this.#idleAfter(worker);
    }
  }

  #workerNow(operation: EngineOperation, keys: readonly Uint8Array[]): Worker {
    if (this.#worker) {
      // Otherwise the idle timer could end the worker in the middle of the new operation.
      this.#worker.cancelTimer();
      return this.#worker;
    }
    const { launcher, entry, environment } = this.#options;
    // The keys are not part of the launch; they follow in the message once the process exists.
    const launch = { name: 'engine-worker', entry, args: [], env: { ...environment } };
    const scrubber = new SecretScrubber();
    for (const key of keys) scrubber.addSecret(key);
    if (launchCarriesSecret(launch, scrubber)) {
      throw new EngineWorkError({ code: LOCAL_ENGINE_CONFIG_INVALID });
    }
    // A launcher that throws counts like one that gave no handle.
    const handle = safely(() => launcher.launch(launch), null);
    if (!handle) {
      this.#log('the engine worker could not be started');
      throw workerEnded();
    }
    const worker: Worker = {
      handle,
      startedFor: operation,
      announced: false,
      exited: false,
      ending: false,
      current: null,
      cancelTimer: () => {},
    };
    this.#worker = worker;
    // Unread output would in the end block the worker.
    handle.onOutput(() => {});
    // Both handlers are bound to this record, not to the field, which may hold another worker by
    // then.
    handle.onMessage(message => this.#onMessage(worker, message));
    handle.onExit(exit => this.#onExit(worker, exit));
    return worker;
  }

  #onMessage(worker: Worker, raw: unknown): void {
    if (!worker.announced) {
      worker.announced = true;
      const { pid } = worker.handle;
      const named = Number.isSafeInteger(pid) ? `pid ${pid}` : 'no pid';
      this.#log(`the engine worker started for ${worker.startedFor} (${named})`);
    }
    const message = parseWorkerMessage(raw);
    const { current } = worker;
    // Drops what cannot be read and what belongs to no running operation, such as late progress
    // for id 4 while 5 runs.
    if (!message || message.id !== current?.id) return;
    if (message.type === ENGINE_WORK_MESSAGE.progress) {
      // A callback that throws must not fail the operation it reports on.
      safely(() => tellProgress(current.callbacks, message), undefined);
      return;
    }
    worker.current = null;
    if (message.type === ENGINE_WORK_MESSAGE.done) current.done(message.result);
    else current.failed(new EngineWorkError(message));
  }

  #onExit(worker: Worker, exit: ExitRecord): void {
    worker.exited = true;
    worker.cancelTimer();
    this.#forget(worker);
    const { current } = worker;
    worker.current = null;
    if (current) {
      this.#log(`the engine worker ended before it answered (${exitText(exit)})`);
      current.failed(workerEnded());
    } else if (!worker.ending) {
      this.#log(`the engine worker ended while it had nothing to do (${exitText(exit)})`);
    }
  }

  /** The next operation starts another worker, even while this one is still ending. */
  #forget(worker: Worker): void {
    // A worker that exits late must not clear the field when its successor already stands there.
    if (this.#worker === worker) this.#worker = null;
  }

  #idleAfter(worker: Worker): void {
    // After a stop, an exit or a failed send the worker is no longer in the field and gets no
    // timer.
    if (this.#worker !== worker || worker.current) return;
    worker.cancelTimer();
    worker.cancelTimer = this.#options.clock.after(IDLE_MS, () => this.#endWorker(worker));
  }

  #endWorker(worker: Worker): void {
    if (worker.exited || worker.ending) return;
    worker.ending = true;
    // Done before the end message, so that no operation is given to a worker that was told to end.
    this.#forget(worker);
    worker.cancelTimer();
    const kill = () => worker.handle.kill(true);
    // If the message cannot be delivered, waiting is pointless and the kill follows at once.
    if (worker.handle.send({ type: ENGINE_WORK_MESSAGE.end })) {
      worker.cancelTimer = this.#options.clock.after(END_GRACE_MS, kill);
    } else kill();
  }
}

/** The worker's program lies beside the engine module, so that both find the same packages. */
export function engineWorkerEntry(engineModule: string, platform: NodeJS.Platform): string {
  // On Linux, /app/engine/index.js gives /app/engine/src/local/engine/engine-worker-main.js.
  const { dirname, join } = pathRules(platform);
  return join(dirname(engineModule), 'src', 'local', 'engine', 'engine-worker-main.js');
}

function tellProgress(callbacks: WorkCallbacks, progress: WorkProgress): void {
  const { done, total } = progress;
  // Unknown amounts are left out: done 3 without a total gives only done. Zero is a known amount
  // and is kept.
  const amounts = {
    ...(done === undefined ? {} : { done }),
    ...(total === undefined ? {} : { total }),
  };
  if (progress.via === 'phase') callbacks.phase?.({ phase: progress.name, ...amounts });
  else if (progress.via === 'step') callbacks.step?.({ step: progress.name, ...amounts });
  else if (done !== undefined && total !== undefined) callbacks.bytes?.(done, total);
}

function workerEnded(): EngineWorkError {
  return new EngineWorkError({ code: LOCAL_ENGINE_WORKER_ENDED });
}

function exitText({ code, signal }: ExitRecord): string {
  // Comes first because a process that failed to start has no meaningful exit code; a code of 0
  // reads as "exit 0".
  if (signal === SPAWN_FAILED) return 'it could not be started';
  return code === null ? 'no exit code' : `exit ${code}`;
}
