import { cancellable, emitter, type Heard, heard } from './events.ts';
import type { Host } from './host.ts';
import type { PageKeeper } from './pages.ts';
import type { Questions } from './protocol/questions.ts';
import type { SessionKeeper } from './sessions.ts';
import { clearAbandonedFiles, openWaitingFile, type WaitingFile } from './waiting-files.ts';

export interface Download extends Heard<DownloadEvents> {
  readonly url: string;
  readonly suggestedName: string;
  readonly mediaType: string;
  /** Null: unknown, as it is until the first progress. */
  totalBytes(): number | null;
  /** Before the `download` listeners return: how the Save dialog opens. */
  setSaveDialog(options: SaveDialog): void;
  /** Before the `download` listeners return: saves there without a dialog. */
  setSavePath(path: string): void;
  /** "" until it is chosen. */
  savePath(): string;
  /** Also one that was interrupted: what has come of it goes, and it is `done` for good. */
  cancel(): void;
  /** After `interrupted`, where it was given a path: `progress` and `done` come anew. */
  goOn(): void;
}

interface SaveDialog {
  readonly title: string;
  readonly defaultPath: string;
}

export type DownloadEnd = 'completed' | 'cancelled' | 'interrupted';

interface DownloadEvents {
  progress: readonly [received: number];
  done: readonly [state: DownloadEnd];
}

interface DownloadPorts {
  readonly host: Host;
  readonly sessions: SessionKeeper;
  readonly pages: PageKeeper;
  /** Null: the person cancelled. */
  readonly chooseFile: (dialog: SaveDialog, signal: AbortSignal) => Promise<string | null>;
}

export function watchDownloads({ host, sessions, pages, chooseFile }: DownloadPorts): void {
  void clearAbandonedFiles();
  const running = new Map<number, ReturnType<typeof begin>>();
  host.answer('session.download', args => {
    const download = begin(args);
    const event = cancellable();
    const page = args.page === null ? null : pages.byId(args.page);
    sessions.tellDownload(args.session, event, download.item, page);
    if (event.defaultPrevented) return null;
    running.set(args.download, download);
    return download.place();
  });
  host.on('download.progress', ({ download, received, total }) =>
    running.get(download)?.progressed(received, total),
  );
  host.on('download.ended', ({ download, how }) => {
    const ended = running.get(download);
    if (how !== 'interrupted') running.delete(download);
    ended?.ended(how);
  });

  function begin({ download, url, name, type }: Parameters<Questions['session.download']>[0]) {
    const events = emitter<DownloadEvents>();
    const closeDialog = new AbortController();
    let dialog: SaveDialog = { title: '', defaultPath: name };
    let path = '';
    let totalBytes: number | null = null;
    let isCancelled = false;
    let ended: (how: DownloadEnd) => void = how => events.tell('done', how);

    const item: Download = Object.freeze({
      ...heard(events),
      url,
      suggestedName: name,
      mediaType: type,
      totalBytes: () => totalBytes,
      setSaveDialog(options: SaveDialog) {
        dialog = options;
      },
      setSavePath(chosen: string) {
        path = chosen;
      },
      savePath: () => path,
      cancel() {
        isCancelled = true;
        // The file may have come whole already, and wait for its place.
        closeDialog.abort();
        if (running.has(download)) host.tell('download.cancel', { download });
      },
      goOn: () => host.tell('download.go-on', { download }),
    });

    /** The engine wants a path at once, so the file waits apart until the person has chosen. */
    function place(): string | null {
      if (isCancelled) return null;
      if (path !== '') return path;
      const file = openWaitingFile();
      const loaded = new Promise<DownloadEnd>(resolve => {
        ended = resolve;
      });
      void settle(file, loaded)
        .catch((): DownloadEnd => 'interrupted')
        .then(how => {
          if (running.delete(download)) host.tell('download.cancel', { download });
          file.takeAway();
          events.tell('done', how);
        });
      return file.path;
    }

    async function settle(file: WaitingFile, loaded: Promise<DownloadEnd>): Promise<DownloadEnd> {
      void loaded.then(how => how !== 'completed' && closeDialog.abort());
      const chosen = await chooseFile(dialog, closeDialog.signal);
      if (chosen === null) item.cancel();
      else path = chosen;
      const how = await loaded;
      if (how !== 'completed') return how;
      if (chosen === null || isCancelled) return 'cancelled';
      await file.moveTo(chosen);
      return 'completed';
    }

    return {
      item,
      place,
      progressed(received: number, total: number) {
        totalBytes = total < 0 ? null : total;
        events.tell('progress', received);
      },
      ended: (how: DownloadEnd) => ended(how),
    };
  }
}
