import { useEffect } from 'preact/hooks';
import { systemClock } from '../../../../src/shared/timers.ts';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import { useChanges } from '../use-changes.ts';
import { filled, moment, size, texts } from '../words.ts';
import type { Download, Downloads } from './downloads.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

interface FilesWindowProps {
  readonly files: KeptFiles;
  /** Absent where the program brings none. */
  readonly downloads: Downloads | undefined;
}

export function FilesWindow({ files, downloads }: FilesWindowProps) {
  useChanges(files.onChange);
  useEffect(() => {
    files.read().catch(() => tell(texts.notDone));
  }, []);
  const kept = files.all();
  const state = files.state();
  return (
    <div class="list-room">
      {downloads && <Running downloads={downloads} />}
      {state !== 'kept' && <p role="status">{texts[state]}</p>}
      {kept?.length === 0 && state === 'kept' && <p class="nothing">{texts.noFiles}</p>}
      <ul class="rows">
        {kept?.map(file => (
          <Kept key={file.id} file={file} files={files} />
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

function Kept({ file, files }: { readonly file: KeptFile; readonly files: KeptFiles }) {
  const { id, name, keptAt } = file;
  const save = async () => {
    const content = await files.open(id).catch(() => null);
    if (content) saveCopy(name, content);
    else tell(texts.notDone);
  };
  const remove = async () => {
    const message = filled(texts.deleteFileQuestion, { name });
    const answers = { keep: texts.keepFile, delete: texts.deleteFile };
    if ((await ask({ message, answers, escape: 'keep' })) === 'keep') return;
    await files.remove(id).catch(() => tell(texts.notDone));
  };
  return (
    <li>
      <div>
        <bdi>{name}</bdi>
        <small>
          <bdi>{size(file.size)}</bdi> · <bdi>{moment(keptAt)}</bdi>
        </small>
      </div>
      <div class="buttons">
        <button type="button" class="plain" onClick={save}>
          {texts.saveCopy}
        </button>
        <button type="button" class="plain" onClick={remove}>
          {texts.deleteFile}
        </button>
      </div>
    </li>
  );
}

/** The program asks the person where. */
function saveCopy(name: string, content: Blob) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  systemClock.after(60_000, () => URL.revokeObjectURL(link.href));
}
