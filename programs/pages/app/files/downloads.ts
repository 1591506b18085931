import type { ShellBridge } from '../../../../src/shared/contracts/page-bridge/shell-families.ts';
import type {
  DownloadComplete,
  DownloadProgress,
} from '../../../../src/shared/contracts/page-downloads.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { MOST_ADDRESS, type Source, type Task } from '../../../shared/tasks.ts';
import type { Tasks } from '../tasks.ts';

export interface Download {
  readonly id: string;
  readonly name: string;
  readonly received: number;
  /** 0 while it is not known. */
  readonly total: number;
  /** Null while it is not known. */
  readonly secondsLeft: number | null;
  /** `kept`: the workspace has the file. `lost`: it broke off, and nobody knows where it came from. */
  readonly state:
    | 'running'
    | 'kept'
    | 'lost'
    | Exclude<DownloadComplete['state'], 'completed' | 'cancelled'>;
}

export interface DownloadsPorts {
  readonly shell: Pick<
    ShellBridge,
    | 'onDownloadProgress'
    | 'onDownloadForInternalSave'
    | 'onDownloadComplete'
    | 'cancelDownload'
    | 'goOnWithDownload'
  >;
  /** False: it could not be kept, of which the person knows. */
  readonly keep: (name: string, content: Blob) => Promise<boolean>;
  /** Asks for a file from the beginning. */
  readonly beginAnew: (source: Source) => void;
  readonly tasks: Tasks;
  readonly clock: Clock;
}

export type Downloads = ReturnType<typeof followDownloads>;

/** For how long one that is kept stays in sight. */
const SEEN_MS = 10_000;

/** What the pages from outside download, from the first byte until the workspace has the file. */
export function followDownloads({ shell, keep, beginAnew, tasks, clock }: DownloadsPorts) {
  const changed = listenerList();
  let downloads: readonly Download[] = [];
  const ends = new Map<string, () => void>();
  const keeping = new Map<string, Promise<boolean>>();
  const paces = new Map<string, ReturnType<typeof pace>>();

  const find = (id: string) => downloads.find(download => download.id === id);
  function become(download: Download, id = download.id) {
    downloads = find(id)
      ? downloads.map(other => (other.id === id ? download : other))
      : [...downloads, download];
    changed.tell();
  }
  /** What went with an earlier page, as at a lock, of which the program has nothing left. */
  const brokenOff = () => tasks.brokenOff().filter(({ kind }) => kind === 'download');
  tasks.onChange(changed.tell);

  function remove(id: string) {
    downloads = downloads.filter(download => download.id !== id);
    changed.tell();
  }
  function end(id: string) {
    ends.get(id)?.();
    ends.delete(id);
    paces.delete(id);
  }

  function paceOf(id: string, received: number) {
    const known = paces.get(id) ?? pace(clock, received);
    paces.set(id, known);
    return known;
  }

  shell.onDownloadProgress(({ id, filename: name, received, total, ...from }) => {
    if (!ends.has(id)) ends.set(id, tasks.begin('download', [name], sourceOf(from)));
    const secondsLeft = paceOf(id, received).secondsLeft(received, total);
    become({ id, name, received, total, secondsLeft, state: 'running' });
  });
  shell.onDownloadForInternalSave(({ id, filename, mimeType, data }) => {
    const kept = keep(filename, new Blob([data], { type: mimeType }));
    if (id) keeping.set(id, kept);
  });
  // Always the last word about a download, also about one that told no progress.
  shell.onDownloadComplete(async ({ id, filename: name, state }) => {
    end(id);
    const last = find(id) ?? { id, name, received: 0, total: 0, secondsLeft: null };
    if (state === 'cancelled') {
      // It may have begun with the page before, which has left word of it.
      for (const task of brokenOff()) if (task.names.includes(name)) tasks.dismiss(task);
      return remove(id);
    }
    if (state !== 'completed') return become({ ...last, state });
    const isKept = await keeping.get(id);
    keeping.delete(id);
    if (!isKept) return remove(id);
    become({ ...last, state: 'kept' });
    clock.after(SEEN_MS, () => remove(id));
  });

  return Object.freeze({
    all: (): readonly Download[] => [...brokenOff().map(shownAs), ...downloads],
    onChange: changed.add,
    /** Ends it, or takes it off the list once it has ended. */
    cancel(id: string) {
      const left = brokenOff().find(task => task.id === id);
      if (left) return tasks.dismiss(left);
      if (find(id)?.state !== 'running') remove(id);
      shell.cancelDownload(id);
    },
    /** Goes on with one that broke off; false: there is nothing to go on with. */
    async tryAgain(id: string): Promise<boolean> {
      const left = brokenOff().find(task => task.id === id);
      if (left?.source) {
        tasks.dismiss(left);
        beginAnew(left.source);
        return true;
      }
      const broken = find(id);
      if (broken?.state !== 'interrupted') return true;
      const running = { ...broken, secondsLeft: null, state: 'running' } as const;
      // At once: whoever presses twice means it once.
      become(running);
      const next = await shell.goOnWithDownload(id).catch(() => null);
      if (next === null) become(broken);
      else if (find(next)) remove(id);
      else become({ ...running, id: next }, id);
      return next !== null;
    },
    /** Of all that run and whose length is known; null when there is none. */
    progress(): number | null {
      const running = downloads.filter(({ state, total }) => state === 'running' && total > 0);
      const sum = (member: 'received' | 'total') =>
        running.reduce((sum, download) => sum + download[member], 0);
      return running.length === 0 ? null : sum('received') / sum('total');
    },
  });
}

function shownAs({ id, names: [name = ''], source }: Task): Download {
  const state = source ? 'interrupted' : 'lost';
  return { id, name, received: 0, total: 0, secondsLeft: null, state };
}

/** What a page has made itself is gone with it. */
function sourceOf({
  url: address,
  partition,
}: Pick<DownloadProgress, 'url' | 'partition'>): Source | undefined {
  const isKnown = address.startsWith('https:') && address.length <= MOST_ADDRESS;
  return isKnown ? { address, partition } : undefined;
}

const PACE_MS = 1_000;

/** How long it still takes, said anew once a second: nobody could read it otherwise. */
function pace({ elapsed }: Clock, first: number) {
  let [at, had, perSecond] = [elapsed(), first, 0];
  let left: number | null = null;
  return {
    secondsLeft(received: number, total: number): number | null {
      const seconds = (elapsed() - at) / 1000;
      if (seconds * 1000 < PACE_MS) return left;
      // It may begin anew where a site cannot go on.
      const now = Math.max(0, received - had) / seconds;
      // A short halt changes little.
      perSecond = perSecond === 0 ? now : 0.7 * perSecond + 0.3 * now;
      [at, had] = [elapsed(), received];
      left = total > 0 && perSecond > 0 ? Math.ceil((total - received) / perSecond) : null;
      return left;
    },
  };
}
