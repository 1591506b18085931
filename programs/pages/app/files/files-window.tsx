import { useState } from 'preact/hooks';
import type { PageText } from '../../../../src/shared/texts/page-texts.ts';
import type { Task } from '../tasks.ts';
import { useChanges } from '../use-changes.ts';
import { someNames, texts } from '../words.ts';
import { chooseFiles } from './add-files.ts';
import { missingOf } from './broken-off.ts';
import type { Copies } from './copies.ts';
import { CopyButton, CopyState } from './copy-state.tsx';
import { DownloadState, downloadActs } from './download-state.tsx';
import type { Downloads } from './downloads.ts';
import { FileRow } from './file-row.tsx';
import type { KeptFile, KeptFiles } from './kept-files.ts';

interface FilesWindowProps {
  readonly files: KeptFiles;
  /** Absent where the program brings none. */
  readonly downloads: Downloads | undefined;
  readonly copies: Copies | undefined;
}

export function FilesWindow({ files, downloads, copies }: FilesWindowProps) {
  useChanges(files.onChange);
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set());
  const kept = files.all();
  const state = files.state();
  const choose = (id: string) => {
    const others = [...chosen].filter(other => other !== id);
    setChosen(new Set(chosen.has(id) ? others : [...others, id]));
  };
  // What the person has chosen meanwhile stays chosen.
  const release = (copied: readonly KeptFile[]) =>
    setChosen(chosen => new Set([...chosen].filter(id => !copied.some(file => file.id === id))));
  return (
    <div class="list-room">
      <div class="buttons">
        <button type="button" class="plain" onClick={() => chooseFiles(files)}>
          {texts.addFiles}
        </button>
        {copies && kept && (
          <CopyButton copies={copies} files={kept} chosen={chosen} onCopied={release} />
        )}
      </div>
      {downloads && <Running downloads={downloads} />}
      <BrokenOff files={files} />
      {state !== 'kept' && <p role="status">{texts[state]}</p>}
      {kept?.length === 0 && state === 'kept' && <p class="nothing">{texts.noFiles}</p>}
      <ul class="rows">
        {kept?.map(file => (
          <FileRow
            key={file.id}
            file={file}
            files={files}
            copies={copies}
            isChosen={chosen.has(file.id)}
            choose={() => choose(file.id)}
          />
        ))}
      </ul>
      {copies && <CopyState copies={copies} />}
    </div>
  );
}

function Running({ downloads }: { readonly downloads: Downloads }) {
  useChanges(downloads.onChange);
  // Those that are kept stand among the files.
  const running = downloads.all().filter(({ state }) => state !== 'kept');
  return (
    <ul class="rows">
      {running.map(download => (
        <li key={download.id}>
          <div>
            <bdi>{download.name}</bdi>
            <DownloadState download={download} />
          </div>
          <div class="buttons">
            {downloadActs(download, downloads).map(({ name, act }) => (
              <button key={name} type="button" class="plain" onClick={act}>
                {name}
              </button>
            ))}
          </div>
        </li>
      ))}
    </ul>
  );
}

/** At a lock, say: nobody could be asked then, and this page has to tell it. */
function BrokenOff({ files }: { readonly files: KeptFiles }) {
  const { tasks } = files;
  useChanges(tasks.onChange);
  return (
    <ul class="rows">
      {tasks.brokenOff().map(task => (
        <li key={task.id}>
          <div>
            <bdi>{someNames(missingOf(task, files))}</bdi>
            <small class="problem">{texts[BROKEN_OFF[task.kind]]}</small>
          </div>
          <button type="button" class="plain" onClick={() => tasks.dismiss(task)}>
            {texts.dismiss}
          </button>
        </li>
      ))}
    </ul>
  );
}

const BROKEN_OFF: Readonly<Record<Task['kind'], PageText>> = {
  adding: 'addingBrokeOff',
  download: 'interrupted',
  copy: 'copyBrokeOff',
  recording: 'recordingBrokeOff',
};
