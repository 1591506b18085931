import type { CopyToThisComputerFailure } from '../../../shared/contracts/copy-to-this-computer.ts';
import { errnoOf } from '../placing/disk-failures.ts';

/** Ends a copy. The reason, of fixed words, stands in the log alone. */
export class CopyEnded extends Error {
  override readonly name = 'CopyEnded';
  readonly code: CopyToThisComputerFailure;

  constructor(code: CopyToThisComputerFailure, reason: string) {
    super(reason);
    this.code = code;
  }
}

/** Runs one step on the disk; its failure ends the copy by the code that it means there. */
export async function diskStep<T>(
  words: string,
  codeFor: (error: unknown) => CopyToThisComputerFailure,
  run: () => Promise<T>,
): Promise<T> {
  try {
    return await run();
  } catch (error) {
    throw new CopyEnded(codeFor(error), `${words} (${errnoOf(error)})`);
  }
}
