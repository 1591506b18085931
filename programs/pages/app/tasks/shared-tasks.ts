/*
 * Shows one window's tasks in others and lets their acts be pressed there. Acts are functions, so
 * only their names are told; a press comes back as task id, task name and act name, which the
 * owning page looks up among its current tasks.
 */
import { isFiniteNumber, listOf, oneOf, record, text } from '../../../../src/shared/strict-read.ts';
import { isTaskKind } from '../../../shared/tasks.ts';
import { remoteState, shareState } from '../shared-state.ts';
import type { Tasks } from './tasks.ts';

const CHANNEL = 'tasks';
const isWords = text(5_000, { least: 0 });
const areTold = listOf(
  record(
    {
      id: isWords,
      kind: isTaskKind,
      name: isWords,
      words: isWords,
      acts: listOf(isWords),
    },
    { done: isFiniteNumber, total: isFiniteNumber, end: oneOf(['well', 'badly']) },
  ),
);
const isAct = record({ id: isWords, name: isWords, act: isWords });

/** Whatever the workspace's page has under way is seen in its other windows too. */
export function shareTasks({ all, onChange }: Tasks): void {
  const now = () => all().map(task => ({ ...task, acts: task.acts.map(({ name }) => name) }));
  shareState(CHANNEL, { now, onChange }, asked => {
    if (!isAct(asked)) return;
    // Tasks shown by one `begin` share its id, so the name must match too. One that has gone
    // meanwhile is not found, and the request does nothing.
    const task = all().find(({ id, name }) => id === asked.id && name === asked.name);
    task?.acts.find(({ name }) => name === asked.act)?.act();
  });
}

/** In such a window. */
export function seeSharedTasks(tasks: Tasks): void {
  const read = (told: unknown) => (areTold(told) ? told : null);
  const { now, onChange, ask } = remoteState(CHANNEL, read, []);
  const actsOf = ({ id, name, acts }: ReturnType<typeof now>[number]) =>
    acts.map(act => ({ name: act, act: () => ask({ id, name, act }) }));
  // Passing `onChange` lets this window's own listeners hear when the remote list changes.
  tasks.also(() => now().map(task => ({ ...task, acts: actsOf(task) })), onChange);
}
