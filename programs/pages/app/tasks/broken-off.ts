import type { ListedTask, Source } from '../../../shared/tasks.ts';
import { takeBack, tell } from '../desk/notices.tsx';
import { TOO_LARGE } from '../files/downloads.ts';
import type { KeptFiles } from '../files/kept-files.ts';
import { someNames, texts } from '../words.ts';
import type { Task } from './tasks.ts';

export interface BrokenOffPorts {
  readonly files: KeptFiles;
  readonly showFiles: () => void;
  /** Asks for a file from the beginning. */
  readonly download: (source: Source) => void;
}

const WORDS: Readonly<Record<Task['kind'], string>> = {
  adding: texts.addingBrokeOff,
  download: texts.interrupted,
  copy: texts.copyBrokeOff,
  recording: texts.recordingBrokeOff,
  check: texts.checkBrokeOff,
};
const wordsOf = ({ kind, isTooLarge }: ListedTask) => (isTooLarge ? TOO_LARGE : WORDS[kind]);

/**
 * What went with an earlier page stands among the tasks as long as something of it is missing. The
 * person goes on with something else by then: a notice leads there once, and waits for them.
 */
export function followBrokenOff({ files, showFiles, download }: BrokenOffPorts): void {
  const { tasks } = files;
  const told: ListedTask[] = [];
  let notice = '';
  function look() {
    if (files.all() === null) return;
    for (const task of tasks.brokenOff()) {
      const missing = missingOf(task, files);
      // It came after all, or the person has added it again.
      if (missing.length === 0) tasks.dismiss(task);
      else if (!task.isTold && !told.some(({ id }) => id === task.id)) {
        told.push(task);
        tasks.told(task);
        // They come one by one, and only the last notice is seen.
        const words = wordsOf(task);
        const alike = told.filter(one => wordsOf(one) === words);
        notice = `${words} ${someNames(alike.flatMap(one => missingOf(one, files)))}`;
        tell(notice, showFiles);
      }
    }
    const isLeft = tasks.brokenOff().some(task => told.some(({ id }) => id === task.id));
    if (notice && !isLeft) takeBack(notice);
  }
  files.onChange(look);
  tasks.onChange(look);

  function seen(task: ListedTask): Task {
    const { id, kind, source, isTooLarge } = task;
    const dismiss = { name: texts.dismiss, act: () => tasks.dismiss(task) };
    const again = source && {
      name: texts.tryAgain,
      act() {
        tasks.dismiss(task);
        download(source);
      },
    };
    const acts = again && !isTooLarge ? [again, dismiss] : [dismiss];
    const name = someNames(missingOf(task, files));
    return { id, kind, name, words: wordsOf(task), end: 'badly', acts };
  }
  tasks.also(() => tasks.brokenOff().map(seen));
}

/**
 * Some of the files that were chosen together may have come, and a download outlives a page that is
 * only loaded anew.
 */
function missingOf({ kind, names, begunAt }: ListedTask, files: KeptFiles): readonly string[] {
  if (kind !== 'adding' && kind !== 'download') return names;
  const since = files.all()?.filter(({ keptAt }) => keptAt >= begunAt) ?? [];
  const here = new Set([...files.tasks.names(), ...since.map(({ name }) => name)]);
  return names.filter(name => !here.has(name));
}
