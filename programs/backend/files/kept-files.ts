import type { FileStore } from '../../shared/files/file-store.ts';
import { areKeptFiles, type KeptFile } from '../../shared/kept-files.ts';
import { type Followers, latestFollowers } from '../web/followers.ts';
import { storedList } from './stored-list.ts';

/** What the workspace's files are called, the newest first, with every open page kept in step. */
export interface KeptFiles extends Pick<Followers<never>, 'follow' | 'drop'> {
  all(): Promise<readonly KeptFile[]>;
  /** Lists a file whose content the workspace has, in place of the one of the same id. */
  keep(file: KeptFile): Promise<void>;
  /** With its content. */
  remove(id: string): Promise<void>;
}

/** The file that holds the list. */
const LIST = 'a5e46e8b-90c0-4fe1-9daa-5ae9406e83cd';

export function followedFiles(files: FileStore): KeptFiles {
  const list = storedList(files, LIST, areKeptFiles);
  const pages = latestFollowers((tell, page) =>
    list.all().then(
      all => tell(JSON.stringify(all)),
      // Without the list the page has nothing to show: it comes again.
      () => page.terminate(),
    ),
  );
  async function change(next: (all: readonly KeptFile[]) => readonly KeptFile[]) {
    await list.change(next);
    pages.tell(JSON.stringify(await list.all()));
  }
  return Object.freeze<KeptFiles>({
    all: list.all,
    keep: file => change(all => [file, ...all.filter(({ id }) => id !== file.id)]),
    /** First from the list: a file that nobody knows does less harm than a name without one. */
    async remove(id) {
      await change(all => all.filter(file => file.id !== id));
      await files.remove(id);
    },
    follow: pages.follow,
    drop: pages.drop,
  });
}
