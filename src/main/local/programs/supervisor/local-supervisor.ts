import type { Peers, StopReason } from '../../../../shared/contracts/child-protocol.ts';
import { guardedAsync, safely } from '../../../../shared/guarded.ts';
import { type Clock, systemClock } from '../../../../shared/timers.ts';
import { SecretScrubber } from '../../log/scrubber/secret-scrubber.ts';
import { isLocalShellError, LocalShellError } from '../../vault/shell-error.ts';
import type { ChildDefinition } from '../child-definition.ts';
import type { ProcessLauncher } from '../process-launcher.ts';
import { type SupervisedProgram, supervisedProgram } from './supervised-program.ts';
import type {
  FailureReason,
  SupervisorFailure,
  SupervisorPhase,
  SupervisorState,
} from './supervisor-state.ts';

/** What the supervisor tells the front. */
interface SupervisedFront {
  setUpstream(name: string, target: Readonly<{ port: number; hopSecret: Uint8Array }> | null): void;
  /** Called each time all programs run. */
  open(): void;
  close?(): void | Promise<void>;
}

export interface LocalSupervisorOptions {
  /** In the order in which they start. */
  readonly children: readonly ChildDefinition[];
  readonly launcher: ProcessLauncher;
  readonly front?: SupervisedFront | undefined;
  readonly hasSingleInstanceLock: () => boolean;
  /** What must never stand in a launch or in a program's output. */
  readonly knownSecrets?: (() => readonly Uint8Array[]) | undefined;
  readonly onState?: ((state: SupervisorState) => void) | undefined;
  readonly onOutputLine?: ((name: string, line: string) => void) | undefined;
  readonly clock?: Clock | undefined;
}

/** What the work loop does next: a group given up is beyond any restart. */
type Work =
  | { readonly kind: 'restart'; readonly from: number }
  | {
      readonly kind: 'give-up';
      /** Null: all programs run, but nobody can reach them. */
      readonly program: SupervisedProgram | null;
      readonly reason: FailureReason;
    };

/** Runs the local programs as one ordered group, from its start to its one stop. */
export class LocalSupervisor {
  readonly #options: LocalSupervisorOptions;
  readonly #clock: Clock;
  readonly #scrubber = new SecretScrubber();
  readonly #programs: readonly SupervisedProgram[];
  #phase: SupervisorPhase = 'idle';
  #failure: SupervisorFailure | null = null;

  #next: Work | null = null;
  #loop: Promise<void> | null = null;
  /** Cuts the starts under way short: something came up that overtakes them. */
  #pass = new AbortController();

  #stopping = false;
  #stopped: Promise<void> | null = null;
  /** On the clock's elapsed time. */
  #stopBy = Number.POSITIVE_INFINITY;

  constructor(options: LocalSupervisorOptions) {
    requireOrder(options.children);
    this.#options = options;
    this.#clock = options.clock ?? systemClock;
    this.#programs = options.children.map((definition, index) =>
      this.#supervise(definition, index),
    );
  }

  state(): SupervisorState {
    return Object.freeze({
      phase: this.#phase,
      ...(this.#failure === null ? {} : { failure: this.#failure }),
      children: Object.freeze(this.#programs.map(program => program.view())),
    });
  }

  /** The last lines the program wrote, without any secret. */
  outputOf(name: string): readonly string[] {
    return this.#programs.find(({ definition }) => definition.name === name)?.outputLines() ?? [];
  }

  /** Starts every program in order and answers the phase reached. */
  async start(): Promise<SupervisorPhase> {
    if (!this.#options.hasSingleInstanceLock()) throw new LocalShellError('LOCAL_SECOND_COPY');
    if (this.#stopping) throw new LocalShellError('LOCAL_SUPERVISOR_STOPPED');
    if (this.#phase !== 'idle' && this.#phase !== 'failed') return this.#phase;
    this.#failure = null;
    for (const program of this.#programs) program.renew();
    this.#setPhase('starting');
    await this.#restartFrom(0);
    return this.#phase;
  }

  /** Starts a failed group again. */
  async retry(): Promise<SupervisorPhase> {
    return this.#phase === 'failed' ? this.start() : this.#phase;
  }

  /**
   * Stops every program in reverse order, for good. A limit shortens every program's time alike,
   * so that the first ones, which stop last and hold the most, still get their part of it.
   */
  stop(reason: StopReason = 'quit', withinMs = Number.POSITIVE_INFINITY): Promise<void> {
    this.#stopBy = Math.min(this.#stopBy, this.#clock.elapsed() + withinMs);
    if (this.#stopped !== null) return this.#stopped;
    this.#halt();
    // Begins a step later, so that a listener told of the phase joins this very stop.
    this.#stopped = Promise.resolve().then(() => this.#stopEverything(reason));
    this.#setPhase('stopping');
    return this.#stopped;
  }

  /** The last resort when the process ends: nothing is waited for and nothing starts again. */
  killAllNow(): void {
    this.#halt();
    for (const program of this.#programs) program.killNow();
  }

  #supervise(definition: ChildDefinition, index: number): SupervisedProgram {
    const { launcher, front, knownSecrets = () => [], onOutputLine } = this.#options;
    const { name } = definition;
    const program: SupervisedProgram = supervisedProgram({
      definition,
      launcher,
      scrubber: this.#scrubber,
      knownSecrets,
      clock: this.#clock,
      onChange: () => this.#notify(),
      onAddress: address => {
        if (definition.frontUpstream === false) return;
        const { port, hopSecret } = address ?? {};
        const target = port && hopSecret ? { port, hopSecret } : null;
        safely(() => front?.setUpstream(name, target), undefined);
      },
      onCrash: () => void this.#restartFrom(index),
      onFatal: reason => void this.#giveUp(program, reason),
      onOutputLine: line => onOutputLine?.(name, line),
    });
    return program;
  }

  #setPhase(phase: SupervisorPhase) {
    if (this.#phase === phase) return;
    this.#phase = phase;
    this.#notify();
  }

  #notify() {
    safely(() => this.#options.onState?.(this.state()), undefined);
  }

  #restartFrom(index: number): Promise<void> {
    if (this.#next?.kind === 'give-up') return this.#runLoop();
    this.#next = { kind: 'restart', from: Math.min(index, this.#next?.from ?? index) };
    if (this.#phase === 'running') this.#setPhase('recovering');
    return this.#runLoop();
  }

  #giveUp(program: SupervisedProgram | null, reason: FailureReason): Promise<void> {
    if (this.#next?.kind !== 'give-up') this.#next = { kind: 'give-up', program, reason };
    return this.#runLoop();
  }

  /** One loop at a time: what comes up meanwhile cuts its present pass short and is done next. */
  #runLoop(): Promise<void> {
    this.#pass.abort();
    this.#loop ??= Promise.resolve().then(() => this.#work());
    return this.#loop;
  }

  async #work() {
    while (this.#next !== null && !this.#stopping) {
      const work = this.#next;
      this.#next = null;
      this.#pass = new AbortController();
      if (work.kind === 'restart') await this.#restart(work.from, this.#pass.signal);
      else await this.#failEverything(work.program, work.reason);
    }
    // In the same step as the last look at what is next, so that nothing is left undone.
    this.#loop = null;
  }

  async #restart(from: number, cut: AbortSignal) {
    await this.#stopFrom(from, index => (index === from ? 'restart' : 'dependency'));
    for (const [index, program] of this.#programs.entries()) {
      if (index < from) continue;
      const start = await program.start(() => this.#peersFor(program), cut);
      if (start.end === 'failed') return void this.#giveUp(program, start.reason);
      // What this pass did not reach is still to be started.
      if (start.end === 'cut') return void this.#restartFrom(index);
    }
    if (cut.aborted) return;
    try {
      this.#options.front?.open();
    } catch (error) {
      const code = isLocalShellError(error) ? error.code : 'LOCAL_APP_START_FAILED';
      return void this.#giveUp(null, code);
    }
    this.#setPhase('running');
  }

  async #failEverything(program: SupervisedProgram | null, reason: FailureReason) {
    const { name, launches } = program?.view() ?? { name: 'front', launches: 0 };
    this.#failure = Object.freeze({ child: name, reason, launches });
    await this.#stopFrom(0, () => 'failed');
    program?.giveUp();
    // A program that ended by itself meanwhile needs no restart any more.
    this.#next = null;
    if (!this.#stopping) this.#setPhase('failed');
  }

  #halt() {
    this.#stopping = true;
    this.#pass.abort();
  }

  async #stopEverything(reason: StopReason) {
    void guardedAsync(
      () => {},
      'the front',
      () => this.#options.front?.close?.(),
    );
    await this.#stopFrom(0, () => reason);
    await this.#loop;
    this.#setPhase('stopped');
  }

  async #stopFrom(first: number, reasonOf: (index: number) => StopReason) {
    for (let index = this.#programs.length - 1; index >= first; index -= 1) {
      await this.#programs[index]?.stop(reasonOf(index), this.#shareOfTime(index));
    }
  }

  /** How much of its usual time each program up to this one may take to leave. */
  #shareOfTime(last: number): number {
    const usual = this.#programs
      .slice(0, last + 1)
      .reduce((sum, { definition }) => sum + definition.stopGraceMs + definition.killGraceMs, 1);
    return Math.min(1, Math.max(0, this.#stopBy - this.#clock.elapsed()) / usual);
  }

  #peersFor({ definition }: SupervisedProgram): Peers {
    const ready = this.#programs.flatMap(program => {
      const address = program.address();
      const { name } = program.definition;
      return address !== null && definition.peers.includes(name) ? [{ name, address }] : [];
    });
    return Object.fromEntries(
      ready.map(({ name, address }) => [
        name,
        { ...address, hopSecret: Uint8Array.from(address.hopSecret) },
      ]),
    );
  }
}

function requireOrder(children: readonly ChildDefinition[]) {
  const before = new Set<string>();
  for (const { name, peers } of children) {
    if (name === '' || before.has(name)) {
      throw new Error(`Duplicate or empty process name: ${name}`);
    }
    if (peers.some(peer => !before.has(peer))) {
      throw new Error(`${name} may only call processes started before it.`);
    }
    before.add(name);
  }
}
