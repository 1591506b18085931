import { Act } from '../desk/acts.tsx';
import type { Desk } from '../desk/desk.ts';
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
  if (all.length === 0) return null;
  const isKept = ({ end }: Task) => end === 'well';
  // What is over gives way.
  const first = [...all.filter(isKept), ...all.filter(one => !isKept(one))].slice(-MOST_SHOWN);
  // On a narrow window the first one alone may be seen.
  const shown = all.filter(one => first.includes(one)).reverse();
  return (
    <section class="page-downloads" aria-label={texts.downloads}>
      <TaskRows tasks={shown} look="link" goOn={view.focus} />
      {all.length > shown.length && <bdi>+{all.length - shown.length}</bdi>}
      {isMainWindow && <Act name={texts.showInFiles} act={() => desk.open('files')} />}
    </section>
  );
}
