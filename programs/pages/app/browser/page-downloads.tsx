import type { Desk } from '../desk/desk.ts';
import { DownloadButtons, DownloadState } from '../files/download-state.tsx';
import type { Downloads } from '../files/downloads.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';

interface PageDownloadsProps {
  readonly downloads: Downloads;
  readonly desk: Desk;
}

/** Below the page, where it moves nothing of it: the rest are seen among the files. */
const MOST_SHOWN = 2;

/** What comes from the pages, for as long as there is something to see of it. */
export function PageDownloads({ downloads, desk }: PageDownloadsProps) {
  useChanges(downloads.onChange);
  const all = downloads.all();
  if (all.length === 0) return null;
  const others = all.length - MOST_SHOWN;
  return (
    <section class="page-downloads" aria-label={texts.downloads}>
      <ul>
        {all.slice(-MOST_SHOWN).map(download => (
          <li key={download.id}>
            <div>
              <bdi title={download.name}>{download.name}</bdi>
              <DownloadState download={download} />
            </div>
            {download.state !== 'kept' && (
              <DownloadButtons download={download} downloads={downloads} />
            )}
          </li>
        ))}
      </ul>
      {others > 0 && <small>+{others}</small>}
      <button type="button" class="plain" onClick={() => desk.open('files')}>
        {texts.showInFiles}
      </button>
    </section>
  );
}
