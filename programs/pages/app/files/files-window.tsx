import { useChanges } from '../use-changes.ts';
import { filled, size, texts } from '../words.ts';
import { chooseFiles } from './add-files.ts';
import type { Download, Downloads } from './downloads.ts';
import { FileRow } from './file-row.tsx';
import type { KeptFiles } from './kept-files.ts';
import { savedCopies } from './saved-copies.ts';

interface FilesWindowProps {
  readonly files: KeptFiles;
  /** Absent where the program brings none. */
  readonly downloads: Downloads | undefined;
}

export function FilesWindow({ files, downloads }: FilesWindowProps) {
  useChanges(files.onChange);
  useChanges(savedCopies.onChange);
  const kept = files.all();
  const state = files.state();
  return (
    <div class="list-room">
      <button type="button" class="plain" onClick={() => chooseFiles(files)}>
        {texts.addFiles}
      </button>
      {downloads && <Running downloads={downloads} />}
      {state !== 'kept' && <p role="status">{texts[state]}</p>}
      {kept?.length === 0 && state === 'kept' && <p class="nothing">{texts.noFiles}</p>}
      <ul class="rows">
        {kept?.map(file => (
          <FileRow key={file.id} file={file} files={files} />
        ))}
      </ul>
    </div>
  );
}

function Running({ downloads }: { readonly downloads: Downloads }) {
  useChanges(downloads.onChange);
  return (
    <ul class="rows">
      {downloads.all().map(download => (
        <li key={download.id}>
          <div>
            <bdi>{download.name}</bdi>
            <Progress download={download} />
          </div>
          {download.failure && (
            <button type="button" class="plain" onClick={() => downloads.dismiss(download.id)}>
              {texts.dismiss}
            </button>
          )}
        </li>
      ))}
    </ul>
  );
}

function Progress({
  download: { name, received, total, failure },
}: {
  readonly download: Download;
}) {
  if (failure) {
    const words = failure === 'blocked-too-large' ? texts.tooLarge : texts[failure];
    return <small class="problem">{words}</small>;
  }
  const done = size(received);
  return (
    <>
      <progress aria-label={name} max={1} value={total > 0 ? received / total : undefined} />
      <small>{total > 0 ? filled(texts.receivedOf, { done, total: size(total) }) : done}</small>
    </>
  );
}
