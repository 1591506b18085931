import { succeeds } from '../../../../src/shared/guarded.ts';
import { nameOutside } from '../../../../src/shared/safe-file-name.ts';
import { tell } from '../desk/notices.tsx';
import { filled, received, shownOf, someNames, texts } from '../words.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { nameInText } from './name-parts.ts';
import { nameToKeep } from './name-to-keep.ts';
import { isSameFile } from './same-file.ts';
import { tellAllKept } from './tell-kept.ts';

/** The person chooses files of the computer. */
export function chooseFiles(take: (files: readonly File[]) => void): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.onchange = () => take(Array.from(chooser.files ?? []));
  chooser.click();
}

/** Brings files of the computer into the workspace. */
export async function addFiles(files: KeptFiles, given: readonly File[]): Promise<void> {
  const { kept, failed } = await bringFiles(files, given);
  tellAllKept(kept);
  if (failed.length === 0) return;
  const name = filled(texts.notAdded, { names: someNames(failed) });
  tell(name);
  // A notice goes by, so it stands among the files too until the person takes note.
  const untold = files.tasks.begin('adding', failed);
  const acts = [{ name: texts.dismiss, act: () => untold.end() }];
  untold.stop({ name, words: '', end: 'badly', acts });
}

const MOST_SHOWN = 3;

interface Coming {
  readonly name: string;
  readonly content: File;
  /** Kept under its name, with a number or without: one of them may be the very same. */
  readonly alike: readonly KeptFile[];
  readonly off: AbortController;
}

/**
 * One after the other, and each can be called off until it is there; one that was there already, as
 * after a lock that broke this off, comes no second time. Answers which of them are there now, and
 * which could not be read.
 */
export async function bringFiles(files: KeptFiles, given: readonly File[]) {
  const taken = new Set(files.tasks.names());
  const isTaken = (name: string) => taken.has(name) || files.isTaken(name);
  const freeName = (content: File) => {
    const name = nameToKeep(content.name, { isTaken, nameless: texts.nameless });
    taken.add(name);
    return name;
  };
  const comes = (content: File, alike: Coming['alike'], off = new AbortController()): Coming => ({
    ...{ content, alike, off },
    name: alike[0]?.name ?? freeName(content),
  });
  let coming = given.map(content => comes(content, namedAlike(files, content)));
  const kept: string[] = [];
  const failed: string[] = [];
  const missing = () => [...failed, ...coming.map(({ name }) => name)];

  await files.bring(missing(), async task => {
    function show(sent = 0) {
      const cancel = (some: typeof coming) => () => {
        coming = coming.filter(one => !some.includes(one));
        task.left(missing());
        show();
        for (const { off } of some) off.abort();
      };
      const most = shownOf(coming.length, MOST_SHOWN);
      const waiting = coming.slice(most);
      const rows = coming.slice(0, most).map((one, at) => {
        const [done, total] = [at === 0 ? sent : 0, one.content.size];
        const acts = [{ name: texts.cancel, act: cancel([one]) }];
        return { name: nameInText(one.name), words: received(done, total), done, total, acts };
      });
      const others = {
        name: filled(texts.othersWait, { count: waiting.length }),
        words: '',
        acts: [{ name: texts.cancelAll, act: cancel(coming) }],
      };
      task.show(...rows, ...(waiting.length > 0 ? [others] : []));
    }
    for (let [one] = coming; one; [one] = coming) {
      const { name, content, alike, off } = one;
      const passing = { signal: off.signal, sent: show };
      show();
      const [like, ...rest] = alike;
      if (like && !(await isSameFile(files, like, content, passing).catch(() => false))) {
        const other = comes(content, rest, off);
        coming = coming.map(some => (some === one ? other : some));
        continue;
      }
      const isKept = like !== undefined || (await succeeds(files.begin(name)(content, passing)));
      if (isKept) kept.push(name);
      else if (!off.signal.aborted) failed.push(name);
      coming = coming.filter(other => other !== one);
      // Of what comes now the workspace knows by itself.
      task.left(missing(), !like);
    }
    task.show();
  });
  files.tasks.madeGood('adding', kept);
  return { kept, failed };
}

function namedAlike(files: KeptFiles, { name, size }: File): readonly KeptFile[] {
  const named: KeptFile[] = [];
  const isTaken = (taken: string) => {
    // A copy that the program made may have other signs in its name.
    const file = files.all()?.find(({ name }) => nameOutside(name) === nameOutside(taken));
    if (file) named.push(file);
    return file !== undefined;
  };
  nameToKeep(name, { isTaken, nameless: texts.nameless });
  return named.filter(file => file.size === size);
}
