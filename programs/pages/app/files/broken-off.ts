import type { Task } from '../tasks.ts';
import type { KeptFiles } from './kept-files.ts';

/**
 * The names of what is missing: some of the files that were chosen together may have come, and a
 * download outlives a page that is only loaded anew.
 */
export function missingOf({ kind, names, begunAt }: Task, files: KeptFiles): readonly string[] {
  if (kind === 'copy' || kind === 'recording') return names;
  const since = files.all()?.filter(({ keptAt }) => keptAt >= begunAt) ?? [];
  const coming = files.tasks.names();
  return names.filter(name => !coming.includes(name) && !since.some(file => file.name === name));
}

/** Tells once of each task that went with its page while something of it is missing. */
export function followBrokenOff(files: KeptFiles, tell: (task: Task) => void): void {
  const { tasks } = files;
  const told = new Set<string>();
  function look() {
    if (files.all() === null) return;
    for (const task of tasks.brokenOff()) {
      // It came after all, or the person has added it again.
      if (missingOf(task, files).length === 0) tasks.dismiss(task);
      else if (!task.isTold && !told.has(task.id)) {
        told.add(task.id);
        tasks.told(task);
        tell(task);
      }
    }
  }
  files.onChange(look);
  tasks.onChange(look);
}
