import type { RefObject } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { Act } from '../desk/acts.tsx';
import type { Desk } from '../desk/desk.ts';
import { showFilesList } from '../files/files-window.tsx';
import { isMainWindow } from '../program.ts';
import { TaskRows } from '../tasks/task-rows.tsx';
import type { Task, Tasks } from '../tasks/tasks.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { OutsideView } from './page/outside-view.ts';

interface PageDownloadsProps {
  readonly tasks: Tasks;
  readonly desk: Desk;
  /** The page above, where the person goes on. */
  readonly view: OutsideView;
}

const MOST_SHOWN = 3;

/** What comes from the pages, below them, where it moves nothing that the person reads. */
export function PageDownloads({ tasks, desk, view }: PageDownloadsProps) {
  useChanges(tasks.onChange);
  const all = tasks.all().filter(({ kind }) => kind === 'download');
  const strip = useRef<HTMLElement>(null);
  const unseen = useUnseen(strip, all.length > 0);
  if (all.length === 0) return null;
  const isKept = ({ end }: Task) => end === 'well';
  // What is over gives way.
  const first = [...all.filter(isKept), ...all.filter(one => !isKept(one))].slice(-MOST_SHOWN);
  // On a narrow window the first one alone may be seen.
  const shown = all.filter(one => first.includes(one)).reverse();
  const others = all.length - shown.length + unseen;
  return (
    <section ref={strip} class="page-downloads" aria-label={texts.downloads}>
      <TaskRows tasks={shown} look="link" goOn={view.focus} />
      {others > 0 && <bdi>+{others}</bdi>}
      {isMainWindow && <Act name={texts.showInFiles} act={() => showFilesList(desk)} />}
    </section>
  );
}

/** Of so many rows there is no room beside the first one. */
function useUnseen(strip: RefObject<HTMLElement | null>, isThere: boolean): number {
  const [unseen, setUnseen] = useState(0);
  const look = () => {
    const tops = Array.from(strip.current?.querySelectorAll('li') ?? [], row => row.offsetTop);
    setUnseen(tops.filter(top => top !== tops[0]).length);
  };
  useLayoutEffect(look);
  useLayoutEffect(() => {
    const resized = new ResizeObserver(look);
    if (strip.current) resized.observe(strip.current);
    return () => resized.disconnect();
  }, [isThere]);
  return unseen;
}
