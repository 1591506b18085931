import { safely } from '../../../../shared/guarded.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { within } from '../../../../shared/timers.ts';
import type { ApplicationCore } from '../application-core.ts';
import type { RunningParts } from '../workspace/running-parts.ts';

const STOP_STEP_LIMIT_MS = 5_000;
/** The whole quit has 30 s; the rest after the other steps belongs to the programs. */
const PROCESSES_STOP_BY_MS = 28_000;
const PROCESSES_LEAST_MS = 3_000;

/** Stops everything in the reverse order of its start and wipes the secrets. */
export async function stopInOrder(
  { options, store, made, clock, log }: ApplicationCore,
  ports: {
    readonly parts: RunningParts;
    readonly stopSignIn: () => void;
    /** The start under way, which ends by itself once the stop has begun. */
    readonly started: () => Promise<unknown>;
  },
): Promise<void> {
  const began = clock.elapsed();
  const times: string[] = [];

  /** A step that fails or hangs holds up none of those after it. */
  async function step(
    name: string,
    run: () => unknown,
    limitMs: number = Number.POSITIVE_INFINITY,
  ): Promise<void> {
    const from = clock.elapsed();
    const work = (async () => run())().catch(() => {});
    if (limitMs === Number.POSITIVE_INFINITY) await work;
    else if ((await within(work, limitMs, { clock })).end === 'late') {
      const seconds = Math.round(limitMs / 1000);
      log(
        `the stop: ${name} did not end within ${seconds} s; the stop goes on: LOCAL_STOP_STEP_LATE`,
      );
    }
    times.push(`${name} ${Math.round(clock.elapsed() - from)} ms`);
  }

  const { workspace, access, engine } = made;
  store.set({ phase: 'stopping', recoveryKey: null });
  safely(() => engine?.stop(), undefined);
  for (const part of [...(workspace?.parts ?? [])].reverse()) {
    await step(`the part ${part.name}`, () => part.stop?.(), STOP_STEP_LIMIT_MS);
  }
  ports.parts.stopAnswering();
  await step('the access', () => access?.stop(), STOP_STEP_LIMIT_MS);
  ports.stopSignIn();
  workspace?.release();
  await step('the account', () => workspace?.client.stop(), STOP_STEP_LIMIT_MS);
  workspace?.logFinalCounters();
  await step('the front', () => options.prepared?.front.close(), STOP_STEP_LIMIT_MS);
  const left = PROCESSES_STOP_BY_MS - (clock.elapsed() - began);
  await step('the processes', () => workspace?.processes.stop(Math.max(PROCESSES_LEAST_MS, left)));
  // What the start had in hand is there to be wiped only now.
  await step('the start', ports.started, STOP_STEP_LIMIT_MS);
  wipe(made.requestSecret);
  safely(() => made.installation?.dispose(), undefined);
  made.pendingKey = null;
  const total = Math.round(clock.elapsed() - began);
  log(`the stop took ${total} ms (${times.join(', ')})`);
  log('stopped');
}
