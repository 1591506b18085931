import { errorName } from './coded-error.ts';

/** Takes one line of fixed words; never a value read from outside. */
export type Log = (line: string) => void;

/**
 * A side step whose failure is logged by the error's name and changes nothing else; `so` says what
 * follows from it.
 */
export function guarded<T>(log: Log, step: string, run: () => T, so?: string): T | undefined {
  try {
    return run();
  } catch (error) {
    tellFailure(log, step, error, so);
    return undefined;
  }
}

export async function guardedAsync<T>(
  log: Log,
  step: string,
  run: () => T | Promise<T>,
  so?: string,
): Promise<T | undefined> {
  try {
    return await run();
  } catch (error) {
    tellFailure(log, step, error, so);
    return undefined;
  }
}

/** Asks the platform something that may throw, as everything does once its window is gone. */
export function safely<T>(read: () => T, fallback: T): T {
  try {
    return read();
  } catch {
    return fallback;
  }
}

/** Whether the work ended well; why not, nobody wants to know. */
export function succeeds(work: Promise<unknown>): Promise<boolean> {
  return work.then(
    () => true,
    () => false,
  );
}

function tellFailure(log: Log, step: string, error: unknown, so?: string) {
  try {
    log(`${step} failed${so ? `; ${so}` : ''}: ${errorName(error)}`);
  } catch {
    // A log that cannot be written must not turn a side step into a fault.
  }
}
