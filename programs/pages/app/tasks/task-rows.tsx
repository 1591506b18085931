import { useRef } from 'preact/hooks';
import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { Acts } from '../desk/acts.tsx';
import { SIGNS, Tool } from '../desk/tool.tsx';
import { useChanges } from '../use-changes.ts';
import type { Task, Tasks } from './tasks.ts';

interface RowLook {
  /** Of its acts. */
  readonly look: 'plain' | 'link';
  /** Where there is little room the last act is a cross, after which the person goes on here. */
  readonly goOn?: () => void;
}

interface TaskRowsProps extends RowLook {
  readonly tasks: readonly Task[];
  readonly class?: string;
}

/** What takes its time, how far it is, and what can be done about it. */
export function TaskRows({ tasks, class: kind = '', ...row }: TaskRowsProps) {
  if (tasks.length === 0) return null;
  return (
    <ul class={`rows ${kind}`}>
      {tasks.map(task => (
        <Row key={task.id + task.name} task={task} {...row} />
      ))}
    </ul>
  );
}

interface TasksOfProps extends Omit<TaskRowsProps, 'tasks'> {
  readonly tasks: Tasks;
  readonly isMeant: (task: Task) => boolean;
}

/** The same at every moment. */
export function TasksOf({ tasks, isMeant, ...rows }: TasksOfProps) {
  useChanges(tasks.onChange);
  const places = useRef(new Set<string>());
  return <TaskRows tasks={inPlaces(tasks.all().filter(isMeant), places.current)} {...rows} />;
}

/** A download that is tried again is a new one, but stays where the hand has found it. */
function inPlaces(tasks: readonly Task[], places: Set<string>): readonly Task[] {
  const isDownload = ({ kind }: Task) => kind === 'download';
  const placeOf = ({ name }: Task) => [...places].indexOf(withoutDirectionMarks(name));
  const downloads = tasks.filter(isDownload);
  for (const { name } of downloads) places.add(withoutDirectionMarks(name));
  downloads.sort((one, other) => placeOf(one) - placeOf(other));
  return tasks.map(task => (isDownload(task) && downloads.shift()) || task);
}

function Row({ task, look, goOn }: RowLook & { readonly task: Task }) {
  const { name, words, done, total = 0, end, acts } = task;
  const last = goOn && acts.at(-1);
  return (
    <li>
      <div role={end && 'status'}>
        <bdi title={name}>{name}</bdi>
        {done !== undefined && (
          <progress aria-label={name} max={1} value={total > 0 ? done / total : undefined} />
        )}
        {words && (
          <small class={end === 'badly' ? 'problem' : ''} title={words}>
            {words}
          </small>
        )}
      </div>
      <div class="buttons">
        <Acts acts={last ? acts.slice(0, -1) : acts} look={look} />
      </div>
      {last && (
        <span class="tools">
          <Tool
            name={last.name}
            act={() => {
              last.act();
              goOn();
            }}
            drawn={SIGNS.cross}
          />
        </span>
      )}
    </li>
  );
}
