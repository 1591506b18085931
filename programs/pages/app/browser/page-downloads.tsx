import { Acts } from '../desk/acts.tsx';
import type { Desk } from '../desk/desk.ts';
import { SIGNS, Tool } from '../desk/tool.tsx';
import { DownloadState, downloadActs } from '../files/download-state.tsx';
import type { Download, Downloads } from '../files/downloads.ts';
import { FileName } from '../files/file-name.tsx';
import { isMainWindow } from '../program.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { OutsideView } from './page/outside-view.ts';

interface PageDownloadsProps {
  readonly downloads: Downloads;
  readonly desk: Desk;
  /** The page above, where the person goes on. */
  readonly view: OutsideView;
}

const MOST_SHOWN = 3;

/** What comes from the pages, below them, where it moves nothing that the person reads. */
export function PageDownloads({ downloads, desk, view }: PageDownloadsProps) {
  useChanges(downloads.onChange);
  const all = downloads.all();
  if (all.length === 0) return null;
  const isKept = ({ state }: Download) => state === 'kept';
  // What is over gives way.
  const first = [...all.filter(isKept), ...all.filter(one => !isKept(one))].slice(-MOST_SHOWN);
  // On a narrow window the first one alone may be seen.
  const shown = all.filter(one => first.includes(one)).reverse();
  return (
    <section class="page-downloads" aria-label={texts.downloads}>
      <ul>
        {shown.map(download => (
          <Row key={download.id} {...{ download, downloads, view }} />
        ))}
      </ul>
      {all.length > shown.length && <bdi>+{all.length - shown.length}</bdi>}
      {isMainWindow && (
        <button type="button" class="plain" onClick={() => desk.open('files')}>
          {texts.showInFiles}
        </button>
      )}
    </section>
  );
}

interface RowProps extends Omit<PageDownloadsProps, 'desk'> {
  readonly download: Download;
}

function Row({ download, downloads, view }: RowProps) {
  const { name, state } = download;
  const acts = downloadActs(download, downloads);
  const end = acts.at(-1);
  return (
    <li>
      <div>
        <FileName name={name} />
        <DownloadState download={download} />
      </div>
      <Acts acts={acts.slice(0, -1)} look="link" />
      {state !== 'kept' && end && (
        <span class="tools">
          <Tool
            name={end.name}
            act={() => {
              end.act();
              view.focus();
            }}
            drawn={SIGNS.cross}
          />
        </span>
      )}
    </li>
  );
}
