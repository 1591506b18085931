import { readFile } from 'node:fs/promises';
import { writeFileAtomic } from '../src/shared/atomic-file.ts';
import { serialQueue } from '../src/shared/queues.ts';
import { isRecord, parseJson } from '../src/shared/strict-read.ts';

/** What a played service remembers from run to run; without a file, it is forgotten with the run. */
export async function openBook<Entry>(
  name: 'accounts' | 'grants' | 'people',
  file: string | undefined,
) {
  const format = `kelvora-development-${name}/1`;
  const stored = file === undefined ? null : parseJson(await readFile(file).catch(() => ''));
  const isKnown = isRecord(stored) && stored.format === format;
  const entries = isKnown ? (stored[name] as Entry[]) : [];
  let written = JSON.stringify(entries);
  // Whoever saves last has the newest state.
  const saving = serialQueue();
  return Object.freeze({
    /** To be changed in place. */
    entries,
    /** Writes what has changed, before anybody hears of it. */
    save: () =>
      saving.run(async () => {
        const text = JSON.stringify(entries);
        if (file === undefined || text === written) return;
        await writeFileAtomic(file, JSON.stringify({ format, [name]: entries }, null, 2));
        written = text;
      }),
  });
}
