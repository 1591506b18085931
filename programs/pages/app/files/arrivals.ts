/*
 * Takes files from the computer into the workspace and keeps the list of those still on their way.
 * `bring` first enters every given file in that shared list, which settles the names, and then
 * uploads them in turn inside `files.bring`. Calling one off aborts its signal; this takes its
 * entry off the list and makes the loop pass over it if its turn has not come.
 */
import { succeeds } from '../../../../src/shared/guarded.ts';
import { shownValue } from '../shown-value.ts';
import type { KeptFiles } from './kept-files.ts';
import { nameToKeep } from './name-to-keep.ts';

/** A file of the computer on its way into the workspace. */
export interface Arrival {
  readonly name: string;
  readonly size: number;
  readonly sent: number;
  readonly cancel: () => void;
}

export type Arrivals = ReturnType<typeof openArrivals>;

/** They come one after the other, and each can be called off until it is there. */
export function openArrivals(
  files: Pick<KeptFiles, 'begin' | 'bring' | 'isTaken'>,
  nameless: string,
) {
  const arrivals = shownValue<readonly Arrival[]>([]);
  // Names still on their way count as taken too. Each file enters the list before the next one is
  // named, so two files called "a.txt" in one choice do not both get that name.
  const isTaken = (name: string) =>
    files.isTaken(name) || arrivals.now().some(other => other.name === name);

  function expect(content: File) {
    const name = nameToKeep(content.name, { isTaken, nameless });
    const calledOff = new AbortController();
    const { signal } = calledOff;
    let shown: Arrival = { name, size: content.size, sent: 0, cancel: () => calledOff.abort() };
    // Finds the entry by identity, so `shown` has to be the very object that is in the list. After
    // an abort this runs again at the end of `come` and then removes nothing.
    const leave = () => arrivals.become(arrivals.now().filter(other => other !== shown));
    signal.addEventListener('abort', leave);
    arrivals.become([...arrivals.now(), shown]);
    return {
      ...{ name, signal },
      async come(): Promise<boolean> {
        const isKept = await succeeds(
          files.begin(name)(content, {
            signal,
            sent(sent) {
              // Entries are replaced, not changed, and `shown` moves along with them; otherwise
              // the next report and `leave` would find no match. A report after an abort matches
              // nothing either, so it cannot bring the entry back.
              const next = { ...shown, sent };
              arrivals.become(arrivals.now().map(other => (other === shown ? next : other)));
              shown = next;
            },
          }),
        );
        leave();
        return isKept;
      },
    };
  }

  return Object.freeze({
    all: arrivals.now,
    onChange: arrivals.onChange,
    /** Answers which of them came, and which could not be read. */
    async bring(given: readonly File[]) {
      const kept: string[] = [];
      const failed: string[] = [];
      const expected = given.map(expect);
      await files.bring(
        expected.map(({ name }) => name),
        async reached => {
          // A file called off during its upload lands in neither list. `reached` also counts those
          // passed over: of three files with the second called off, it still gets 1, 2 and 3.
          for (const [at, { name, signal, come }] of expected.entries()) {
            if (!signal.aborted) {
              if (await come()) kept.push(name);
              else if (!signal.aborted) failed.push(name);
            }
            reached(at + 1);
          }
        },
      );
      return { kept, failed };
    },
    cancelAll() {
      const all = arrivals.now();
      // The list is emptied at once, before the aborts, so that the entries do not vanish one by
      // one.
      arrivals.become([]);
      for (const { cancel } of all) cancel();
    },
  });
}
