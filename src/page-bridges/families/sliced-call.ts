import { isSuccess } from './closed-answers.ts';

interface SlicedCall<Slice extends object, Result> {
  /** Says one step to the main side. */
  readonly ask: (step: object) => Promise<unknown>;
  readonly begin: object;
  /** Made one by one, each after the main side has taken the one before; it may throw. */
  readonly slices: Iterable<Slice> | AsyncIterable<Slice>;
  /** Whatever the answer to a slice was. */
  readonly release?: (slice: Slice) => void;
  readonly read: {
    readonly beginRefused: (answer: unknown) => Result;
    readonly sliceRefused: (answer: unknown) => Result;
    readonly end: (answer: unknown) => Result;
  };
  readonly failed: Result;
}

/**
 * Brings something large to the main side without ever holding a second copy of it: begin, slices,
 * commit, or an abort. Never rejects.
 */
export async function callInSlices<Slice extends object, Result>({
  ask,
  begin,
  slices,
  release = () => {},
  read,
  failed,
}: SlicedCall<Slice, Result>): Promise<Result> {
  /** While the main side keeps what has crossed: it forgets by itself whatever it refuses. */
  let token: string | null = null;
  try {
    const begun = await ask({ op: 'begin', ...begin });
    if (!isSuccess(begun)) return read.beginRefused(begun);
    if (typeof begun.token !== 'string' || begun.token === '') return failed;
    token = begun.token;
    for await (const slice of slices) {
      const answer = await ask({ op: 'chunk', token, ...slice });
      release(slice);
      if (!isSuccess(answer)) {
        token = null;
        return read.sliceRefused(answer);
      }
    }
    const end = await ask({ op: 'commit', token });
    token = null;
    return read.end(end);
  } catch {
    if (token !== null) ask({ op: 'abort', token }).catch(() => {});
    return failed;
  }
}
