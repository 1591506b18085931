import type { ShellBridge } from '../../../../src/shared/contracts/page-bridge/shell-families.ts';
import type { DownloadComplete } from '../../../../src/shared/contracts/page-downloads.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import type { Tasks } from '../tasks.ts';

export interface Download {
  readonly id: string;
  readonly name: string;
  readonly received: number;
  /** 0 while it is not known. */
  readonly total: number;
  /** How it ended without a file; null while it runs. */
  readonly failure: Exclude<DownloadComplete['state'], 'completed'> | null;
}

export interface DownloadsPorts {
  readonly shell: Pick<
    ShellBridge,
    'onDownloadProgress' | 'onDownloadForInternalSave' | 'onDownloadComplete'
  >;
  readonly keep: (name: string, content: Blob) => Promise<void>;
  readonly tasks: Tasks;
}

export type Downloads = ReturnType<typeof followDownloads>;

/** What the pages from outside download, from the first byte until the workspace has the file. */
export function followDownloads({ shell, keep, tasks }: DownloadsPorts) {
  const changed = listenerList();
  const downloads = new Map<string, Download>();
  const ends = new Map<string, () => void>();

  function become(download: Download) {
    downloads.set(download.id, download);
    changed.tell();
  }
  function dismiss(id: string) {
    downloads.delete(id);
    changed.tell();
  }

  shell.onDownloadProgress(({ id, filename: name, received, total }) => {
    if (!ends.has(id)) ends.set(id, tasks.begin('download', [name]));
    become({ id, name, received, total, failure: null });
  });
  shell.onDownloadForInternalSave(({ filename, mimeType, data }) =>
    keep(filename, new Blob([data], { type: mimeType })),
  );
  // Always the last word about a download, also about one that told no progress.
  shell.onDownloadComplete(({ id, filename: name, state }) => {
    ends.get(id)?.();
    ends.delete(id);
    if (state === 'completed') dismiss(id);
    else become({ received: 0, total: 0, ...downloads.get(id), id, name, failure: state });
  });

  return Object.freeze({
    all: () => [...downloads.values()],
    onChange: changed.add,
    dismiss,
    /** Of all that run and whose length is known; null when there is none. */
    progress(): number | null {
      const running = [...downloads.values()].filter(({ failure, total }) => !failure && total > 0);
      const sum = (member: 'received' | 'total') =>
        running.reduce((sum, download) => sum + download[member], 0);
      return running.length === 0 ? null : sum('received') / sum('total');
    },
  });
}
