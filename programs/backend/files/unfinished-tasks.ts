import { UNFINISHED_TASKS_FILE } from '../../../src/shared/contracts/local-constants.ts';
import type { DiskReserve } from '../../../src/shared/disk-reserve.ts';
import type { FileStore } from '../../shared/files/file-store.ts';
import { areTasks, type ListedTask } from '../../shared/tasks.ts';
import { latestFollowers } from '../web/followers.ts';
import { storedList } from './stored-list.ts';

export type UnfinishedTasks = ReturnType<typeof unfinishedTasks>;

/** What the pages have under way, or had when they went; every page hears of all of it. */
export function unfinishedTasks(files: Pick<FileStore, 'open' | 'write'>, reserve: DiskReserve) {
  const list = storedList(files, UNFINISHED_TASKS_FILE, areTasks, {
    // A damaged one must not keep the person from their work.
    mayBeginAnew: true,
    // What waits for room on a full disk is the very thing that a lock would break off.
    reserve,
  });
  void reserve.fill();
  const pages = latestFollowers<ListedTask>((tell, page) =>
    list.all().then(tell, () => page.terminate()),
  );

  async function change(
    next: (others: readonly ListedTask[]) => readonly ListedTask[],
    id: string,
  ) {
    // The task goes on also where the disk has no room for a word of it.
    await list.note(all => next(all.filter(task => task.id !== id)));
    // What it took on a full disk, others may have had since.
    void reserve.fill();
    pages.tell(await list.all());
  }

  return Object.freeze({
    begun: (task: ListedTask) => change(others => [task, ...others], task.id),
    /** It has ended, or the person knows that it broke off. */
    over: (id: string) => change(others => others, id),
    follow: pages.follow,
    drop: pages.drop,
  });
}
