import { useEffect, useRef, useState } from 'preact/hooks';
import { text } from '../../../../src/shared/strict-read.ts';
import { Act } from '../desk/acts.tsx';
import type { Desk } from '../desk/desk.ts';
import { TasksOf } from '../tasks/task-rows.tsx';
import type { Task } from '../tasks/tasks.ts';
import { useChanges } from '../use-changes.ts';
import { wanted } from '../wanted.ts';
import { texts } from '../words.ts';
import { addFiles, chooseFiles } from './add-files.ts';
import { ChosenActs } from './chosen-acts.tsx';
import type { Copies } from './copies.ts';
import { useDroppedFiles } from './dropped-files.ts';
import { fileActs } from './file-acts.ts';
import { FileViewer } from './file-viewer.tsx';
import { FilesList } from './files-list.tsx';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { openFile } from './open-file.ts';
import { saveCopy } from './save-copy.ts';

/** By its id; empty: the list, from its top. */
export const wantedFile = wanted('files', text(40, { least: 0 }));

/** Who looks for what has come or broken off means the list, and not the file that was open there. */
export function showFilesList(desk: Pick<Desk, 'open'>): void {
  wantedFile.want(desk, '');
}

interface FilesWindowProps {
  readonly files: KeptFiles;
  readonly copies: Copies | undefined;
  readonly desk: Desk;
}

export function FilesWindow({ files, copies, desk }: FilesWindowProps) {
  useChanges(files.onChange);
  useChanges(files.tasks.onChange);
  useChanges(copies?.onChange ?? unchanged);
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set());
  /** In the place of the list. */
  const [shown, setShown] = useState(openFile.before);
  useEffect(() => {
    addEventListener('pagehide', openFile.keepForNextPage);
    return () => {
      removeEventListener('pagehide', openFile.keepForNextPage);
      // Closing the Files window also closes its file.
      openFile.become(null);
    };
  }, []);
  const [last, setLast] = useState<string | null>(null);
  /** Each one begins the list anew at its file, also at the same one again. */
  const [looks, setLooks] = useState(0);
  const kept = files.all();
  const state = files.state();
  /** What the person has chosen meanwhile stays chosen. */
  const choose = (some: readonly KeptFile[], isChosen: boolean) =>
    setChosen(before => {
      const ids = new Set(some.map(({ id }) => id));
      const others = [...before].filter(id => !ids.has(id));
      return new Set(isChosen ? [...others, ...ids] : others);
    });
  const place = useRef<HTMLDivElement>(null);
  const add = (given: readonly File[]) => {
    // How far they are stands above the first file.
    place.current?.scrollIntoView();
    void addFiles(files, given);
  };
  const dropped = useDroppedFiles(add);
  const show = (id: string | null) => {
    openFile.become(id);
    setShown(id === null ? null : { id });
    setLast(id ?? shown?.id ?? null);
  };
  wantedFile.use(id => {
    const wanted = kept?.find(file => file.id === id);
    // Of one that another program opens, its row says what becomes of it.
    show(null);
    setLast(wanted?.id ?? null);
    setLooks(looks + 1);
    if (wanted) fileActs(wanted, { files, copies, show })[0]?.act();
    else place.current?.scrollIntoView();
  });
  const at = kept?.findIndex(({ id }) => id === shown?.id) ?? -1;
  const file = kept?.[at];
  const room = `files-room ${dropped.isAbove ? 'takes-files' : ''}`;
  if (kept && file) {
    const to = (other: KeptFile | undefined) => other && (() => show(other.id));
    return (
      <div ref={place} class={`${room} shows-file`} {...dropped.listeners}>
        <FileViewer
          // One that waits after a lock begins anew when the person looks for it.
          key={`${file.id} ${shown?.from}`}
          {...{ file, files, desk }}
          from={shown?.from}
          takesFiles={dropped.isAbove}
          saveCopy={() => void saveCopy(file, files, copies)}
          back={to(kept[at - 1])}
          next={to(kept[at + 1])}
          close={() => show(null)}
        >
          <TasksOf tasks={files.tasks} isMeant={isCopy} look="link" class="standing" />
        </FileViewer>
      </div>
    );
  }
  return (
    <div ref={place} class={room} {...dropped.listeners}>
      <div class="list-room">
        <div class="buttons">
          <Act name={texts.addFiles} act={() => chooseFiles(add)} />
          {kept && <ChosenActs all={kept} {...{ files, copies, chosen, choose }} />}
        </div>
        <TasksOf tasks={files.tasks} isMeant={isComing} look="plain" />
        {state !== 'kept' && <p role="status">{texts[state]}</p>}
        {kept?.length === 0 && state === 'kept' && <p class="nothing">{texts.noFiles}</p>}
        {kept && (
          <FilesList key={looks} all={kept} {...{ files, copies, chosen, choose, show, last }} />
        )}
        <TasksOf tasks={files.tasks} isMeant={isCopy} look="link" class="standing" />
      </div>
    </div>
  );
}

const unchanged = () => () => {};

/** What is on its way into the list; what has come stands there. */
const isComing = ({ kind, end }: Task) => kind !== 'copy' && end !== 'well';
/** What is on its way to the computer, or lies there until the person takes note. */
const isCopy = ({ kind }: Task) => kind === 'copy';
