import { type ListedTask, MOST_NAMED, type Source } from '../../../shared/tasks.ts';
import { takeBack, tell } from '../desk/notices.tsx';
import type { Copies } from '../files/copies.ts';
import { TOO_LARGE } from '../files/downloads.ts';
import type { KeptFiles } from '../files/kept-files.ts';
import { tellAllKept } from '../files/tell-kept.ts';
import { someNames, texts } from '../words.ts';
import type { Task } from './tasks.ts';

interface BrokenOffPorts {
  readonly files: KeptFiles;
  readonly showFiles: () => void;
  /** Asks for a file from the beginning. */
  readonly download: (source: Source) => void;
  readonly copies: Pick<Copies, 'copy' | 'isUnderWay'> | undefined;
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
export function followBrokenOff({ files, showFiles, download, copies }: BrokenOffPorts): void {
  const { tasks } = files;
  let told: readonly ListedTask[] = [];
  let notice = '';
  function look() {
    if (files.all() === null) return;
    for (const task of tasks.brokenOff()) {
      if (task.hasCome) tellAllKept(task.names);
      // It came after all, or the person has added it again.
      if (task.hasCome || missingOf(task, files).length === 0) tasks.dismiss(task);
    }
    // Only now: each one that was dismissed has brought another look.
    const left = tasks.brokenOff();
    const fresh = left.filter(task => !task.isTold && !told.some(({ id }) => id === task.id));
    told = [...told, ...fresh].filter(({ id }) => left.some(one => one.id === id));
    const earlier = notice;
    notice = noticeOf(told);
    // Whoever has followed it hears of it no more.
    const waits = earlier !== '' && earlier !== notice && takeBack(earlier);
    if (notice !== '' && (waits || fresh.length > 0)) tell(notice, showFiles);
    for (const task of left) {
      const names = missingOf(task, files);
      // What has come is missing no more, also when the person deletes it.
      if (fresh.includes(task) || names.length < task.names.length) tasks.told({ ...task, names });
    }
  }
  /** Only one notice is seen, so it names all that went as the last one did. */
  function noticeOf(gone: readonly ListedTask[]): string {
    const last = gone.at(-1);
    if (!last) return '';
    const words = wordsOf(last);
    const alike = gone.filter(one => wordsOf(one) === words);
    return `${words} ${someNames(alike.flatMap(one => missingOf(one, files)))}`;
  }
  files.onChange(look);
  tasks.onChange(look);

  function tryAgain(task: ListedTask): (() => void) | null {
    const { kind, names, source } = task;
    if (source)
      return () => {
        tasks.dismiss(task);
        download(source);
      };
    // Of very many not all are known that are missing.
    if (kind !== 'copy' || names.length >= MOST_NAMED || copies?.isUnderWay()) return null;
    const left = files.all()?.filter(({ name }) => names.includes(name)) ?? [];
    return copies && left.length > 0 ? () => void copies.copy(left) : null;
  }

  function seen(task: ListedTask): Task {
    const { id, kind, isTooLarge } = task;
    // What was recorded until then is kept, and stands below under the same name.
    const name = kind === 'recording' ? texts.recordingBrokeOffSeen : texts.dismiss;
    const dismiss = { name, act: () => tasks.dismiss(task) };
    const again = isTooLarge ? null : tryAgain(task);
    const acts = again ? [{ name: texts.tryAgain, act: again }, dismiss] : [dismiss];
    const missing = someNames(missingOf(task, files));
    return { id, kind, name: missing, words: wordsOf(task), end: 'badly', acts };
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
