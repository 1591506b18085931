/*
 * Draws the rows for files that are still arriving, downloads that aren't kept yet, and tasks that
 * broke off. Each of the three lists follows its own source of changes and draws itself again from
 * the current state, so nothing is copied into component state.
 */
import { Acts } from '../desk/acts.tsx';
import { useChanges } from '../use-changes.ts';
import { filled, size, someNames, texts } from '../words.ts';
import type { Arrivals } from './arrivals.ts';
import { missingOf } from './broken-off.ts';
import { DownloadState, downloadActs } from './download-state.tsx';
import type { Downloads } from './downloads.ts';
import { FileName } from './file-name.tsx';
import type { KeptFiles } from './kept-files.ts';
import { howItBrokeOff } from './tell-broken-off.ts';

interface UnderWayProps {
  readonly files: KeptFiles;
  readonly arrivals: Arrivals;
  /**
   * If undefined, no list of downloads is drawn, and downloads that broke off appear among the
   * other broken-off tasks instead, so that they don't go unmentioned.
   */
  readonly downloads: Downloads | undefined;
}

/** What is on its way into the list below it, or broke off. */
export function UnderWay({ files, arrivals, downloads }: UnderWayProps) {
  return (
    <>
      <Arriving arrivals={arrivals} />
      {downloads && <Running downloads={downloads} />}
      <BrokenOff files={files} hasDownloads={downloads !== undefined} />
    </>
  );
}

const MOST_SHOWN = 3;

/**
 * The rows are keyed by name, so arrivals shown together need different names. The bar's maximum
 * is at least 1, because an empty file has a total of 0 and a progress element needs a maximum
 * above that.
 */
function Arriving({ arrivals }: Pick<UnderWayProps, 'arrivals'>) {
  useChanges(arrivals.onChange);
  const all = arrivals.all();
  // With 5 arrivals, 3 get a row of their own and this is 2. With 3 or fewer it is zero or
  // negative, and the last row with its button for cancelling all is left out.
  const others = all.length - MOST_SHOWN;
  return (
    <ul class="rows">
      {all.slice(0, MOST_SHOWN).map(({ name, size: total, sent, cancel }) => (
        <li key={name}>
          <div>
            <FileName name={name} />
            <progress aria-label={name} max={Math.max(total, 1)} value={sent} />
            <small>{filled(texts.receivedOf, { done: size(sent), total: size(total) })}</small>
          </div>
          <button type="button" class="plain" onClick={cancel}>
            {texts.cancel}
          </button>
        </li>
      ))}
      {others > 0 && (
        <li>
          <div>{filled(texts.othersWait, { count: others })}</div>
          <button type="button" class="plain" onClick={arrivals.cancelAll}>
            {texts.cancelAll}
          </button>
        </li>
      )}
    </ul>
  );
}

/**
 * Interrupted, lost and blocked downloads stay in this list beside the running ones, since only
 * the state `kept` removes a row.
 */
function Running({ downloads }: { readonly downloads: Downloads }) {
  useChanges(downloads.onChange);
  // Those that are kept stand among the files.
  const running = downloads.all().filter(({ state }) => state !== 'kept');
  return (
    <ul class="rows">
      {running.map(download => (
        <li key={download.id}>
          <div>
            <FileName name={download.name} />
            <DownloadState download={download} />
          </div>
          <div class="buttons">
            <Acts acts={downloadActs(download, downloads)} look="plain" />
          </div>
        </li>
      ))}
    </ul>
  );
}

/** At a lock, say: nobody could be asked then, and this page has to tell it. */
function BrokenOff({
  files,
  hasDownloads,
}: Pick<UnderWayProps, 'files'> & { readonly hasDownloads: boolean }) {
  const { tasks } = files;
  // Dismissing a task changes `tasks`, which draws this list again without it.
  useChanges(tasks.onChange);
  // A download stands among the others, where it can be tried again.
  const others = tasks.brokenOff().filter(({ kind }) => !hasDownloads || kind !== 'download');
  return (
    <ul class="rows">
      {others.map(task => (
        <li key={task.id}>
          <div>
            <bdi>{someNames(missingOf(task, files))}</bdi>
            <small class="problem">{howItBrokeOff(task)}</small>
          </div>
          <button type="button" class="plain" onClick={() => tasks.dismiss(task)}>
            {texts.dismiss}
          </button>
        </li>
      ))}
    </ul>
  );
}
