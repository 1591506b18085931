import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import {
  type DownloadProgress,
  MAX_INTERNAL_DOWNLOAD_BYTES,
} from '../../../../src/shared/contracts/page-downloads.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { type Clock, wait } from '../../../../src/shared/timers.ts';
import { MOST_ADDRESS, type Source } from '../../../shared/tasks.ts';
import { tell } from '../desk/notices.tsx';
import type { BegunTask, Task, Tasks } from '../tasks/tasks.ts';
import { duration, filled, received, size, texts } from '../words.ts';
import { nameInText } from './name-parts.ts';

interface DownloadsPorts {
  readonly program: Pick<
    PageBridge,
    | 'onDownloadProgress'
    | 'onDownloadForInternalSave'
    | 'onDownloadComplete'
    | 'cancelDownload'
    | 'goOnWithDownload'
    | 'setTaskbarProgress'
  >;
  /** False: it could not be kept, of which the person knows. */
  readonly keep: (name: string, content: Blob) => Promise<boolean>;
  readonly tasks: Tasks;
  readonly clock: Clock;
}

/** For how long one that is kept stays in sight. */
const SEEN_MS = 10_000;

interface Followed {
  readonly task: BegunTask;
  readonly secondsLeft: (received: number, total: number) => number | null;
  /** Last. */
  readonly told: DownloadProgress;
}

/** What the pages from outside download, from the first byte until the workspace has the file. */
export function followDownloads({ program, keep, tasks, clock }: DownloadsPorts): void {
  const running = new Map<string, Followed>();
  const keeping = new Map<string, Promise<boolean>>();

  function follow(told: DownloadProgress): Followed {
    const { id, filename, received: done, total } = told;
    const { task, secondsLeft } = running.get(id) ?? {
      task: tasks.begin('download', [filename], sourceOf(told)),
      secondsLeft: pace(clock, done),
    };
    const followed = { task, secondsLeft, told };
    running.set(id, followed);
    const left = secondsLeft(done, total);
    const words = received(done, total);
    task.show({
      name: nameInText(filename),
      words: left ? `${words} · ${filled(texts.timeLeft, { time: duration(left) })}` : words,
      ...{ done, total },
      acts: [{ name: texts.cancel, act: () => program.cancelDownload(id) }],
    });
    return followed;
  }

  program.onDownloadProgress(follow);
  program.onDownloadForInternalSave(({ id, filename, mimeType, data }) => {
    const kept = keep(filename, new Blob([data], { type: mimeType }));
    if (id) keeping.set(id, kept);
  });
  // Always the last word about a download, also about one that told no progress.
  program.onDownloadComplete(async ({ state, ...facts }) => {
    const { id, filename } = facts;
    const none = { ...facts, received: 0, total: 0, url: '', mimeType: '' };
    const { task, told } = running.get(id) ?? follow(none);
    running.delete(id);
    const seen = { name: nameInText(filename), acts: [] };
    if (state === 'cancelled') {
      // It may have begun with the page before, which has left word of it.
      tasks.madeGood('download', [filename]);
      return task.end();
    }
    if (state === 'completed') {
      task.end({ ...seen, words: texts.keeping, done: 1, total: 1 });
      if (await keeping.get(id)) {
        task.show({ ...seen, words: texts.kept, end: 'well' });
        await wait(clock, SEEN_MS);
      }
      keeping.delete(id);
      return task.end();
    }
    const goOn = singleFlight(async () => {
      const next = await program.goOnWithDownload(id).catch(() => null);
      if (next === null) return tell(texts.notDone);
      if (!running.has(next)) follow({ ...told, id: next });
      task.end();
    });
    const dismiss = () => {
      task.end();
      program.cancelDownload(id);
    };
    const again = { name: texts.tryAgain, act: () => void goOn() };
    const isTooLarge = state === 'blocked-too-large';
    if (isTooLarge) task.refuse();
    const acts = [...(isTooLarge ? [] : [again]), { name: texts.dismiss, act: dismiss }];
    const words = isTooLarge ? TOO_LARGE : texts.interrupted;
    task.stop({ ...seen, words, end: 'badly', acts });
  });

  let shown = -1;
  tasks.onChange(() => {
    const share = shareOf(tasks.all());
    if (share !== shown) program.setTaskbarProgress(share);
    shown = share;
  });
}

export const TOO_LARGE = filled(texts.tooLargeToDownload, {
  most: size(MAX_INTERNAL_DOWNLOAD_BYTES),
});

/** Of all that are downloaded and whose length is known; -1 when there is none. */
function shareOf(tasks: readonly Task[]): number {
  const known = tasks.filter(({ kind, total }) => kind === 'download' && total);
  const sum = (member: 'done' | 'total') =>
    known.reduce((sum, task) => sum + (task[member] ?? 0), 0);
  return known.length > 0 ? sum('done') / sum('total') : -1;
}

/** What a page has made itself is gone with it. */
function sourceOf({ url: address, partition }: DownloadProgress): Source | undefined {
  const isKnown = address.startsWith('https:') && address.length <= MOST_ADDRESS;
  return isKnown ? { address, partition } : undefined;
}

const PACE_MS = 1_000;

/** How many seconds it still takes, said anew once a second: nobody could read it otherwise. */
function pace({ elapsed }: Clock, first: number) {
  let [at, had, perSecond] = [elapsed(), first, 0];
  let left: number | null = null;
  return (received: number, total: number): number | null => {
    const seconds = (elapsed() - at) / 1000;
    if (seconds * 1000 < PACE_MS) return left;
    // It may begin anew where a site cannot go on.
    const now = Math.max(0, received - had) / seconds;
    // A short halt changes little.
    perSecond = perSecond === 0 ? now : 0.7 * perSecond + 0.3 * now;
    [at, had] = [elapsed(), received];
    left = total > 0 && perSecond > 0 ? Math.ceil((total - received) / perSecond) : null;
    return left;
  };
}
