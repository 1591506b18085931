import { entriesOf, recordOf } from '../src/shared/record-of.ts';
import { within } from '../src/shared/timers.ts';

/** Longer than any of them takes on a busy computer. */
const MOST_MINUTES = 5;

/** Prints the figures of one measurement, or that there are none: the next one goes on all the same. */
export async function tell(what: string, measure: () => Promise<string>): Promise<void> {
  try {
    const measured = await within(measure(), MOST_MINUTES * 60_000);
    if (measured.end !== 'done') throw new Error(`nothing in ${MOST_MINUTES} minutes`);
    console.log(`${what}: ${measured.value}`);
  } catch (error) {
    console.log(`${what}: came to nothing (${error})`);
    process.exitCode = 1;
  }
}

/** The median time of several runs; the first, which also loads and compiles, doesn't count. */
export async function medianMs(runs: number, work: () => Promise<unknown>): Promise<number> {
  const { times } = await inTurns(runs, { times: () => msOf(work) });
  return median(times);
}

/**
 * What each way answered in so many rounds, after a first that doesn't count. They take turns, so
 * that whatever else the computer does weighs on all of them alike.
 */
export async function inTurns<Way extends string, Result>(
  rounds: number,
  ways: Readonly<Record<Way, () => Promise<Result>>>,
): Promise<Readonly<Record<Way, readonly Result[]>>> {
  const results = recordOf(Object.keys(ways) as Way[], (): Result[] => []);
  for (let round = 0; round <= rounds; round += 1) {
    for (const [name, go] of entriesOf(ways)) {
      const result = await go();
      if (round > 0) results[name].push(result);
    }
  }
  return results;
}

export async function msOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
