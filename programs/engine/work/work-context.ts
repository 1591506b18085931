import type { EnginePhase, EngineStep } from '../../../src/shared/contracts/engine-work.ts';
import { given } from '../../../src/shared/given.ts';
import type { Fields } from '../../../src/shared/strict-read.ts';
import { within } from '../../../src/shared/timers.ts';

const LOOK_EVERY_MS = 100;
/** More often than this nobody can see a bar move. */
const PROGRESS_EVERY_MS = 100;
const LISTEN_EVERY_MS = 50;

/** How an operation tells how far it is and learns that it should stop. */
export type WorkContext = ReturnType<typeof workContext>;

export function workContext(signal: AbortSignal, post: (progress: Fields) => void) {
  let last = { name: '', at: 0 };
  let listened = performance.now();
  const tell = (via: string, name: string | undefined, done?: number, total?: number) => {
    const now = performance.now();
    const key = `${via} ${name}`;
    const soon = last.name === key && now - last.at < PROGRESS_EVERY_MS;
    if (soon && (done === undefined || done !== total)) return;
    last = { name: key, at: now };
    post(given({ via, name, done, total }));
  };
  return Object.freeze({
    /**
     * Throws once the operation is to stop. Awaited between two blocks or files, it also lets in the
     * message that says so: most of the work is done without waiting for anything else.
     */
    async goOn() {
      if (performance.now() - listened > LISTEN_EVERY_MS) {
        await new Promise(setImmediate);
        listened = performance.now();
      }
      signal.throwIfAborted();
    },
    phase: (name: EnginePhase, done?: number, total?: number) => tell('phase', name, done, total),
    step: (name: EngineStep, done?: number, total?: number) => tell('step', name, done, total),
    bytes: (done: number, total: number) => tell('bytes', undefined, done, total),
  });
}

/** Waits for what cannot be broken off, as a flush of the disk, unless the operation is to stop. */
export async function unlessStopped<T>(work: Promise<T>, goOn: WorkContext['goOn']): Promise<T> {
  for (;;) {
    const raced = await within(work, LOOK_EVERY_MS);
    if (raced.end === 'done') return raced.value;
    await goOn();
  }
}
