import { succeeds } from '../../../src/shared/guarded.ts';
import { eachOf } from '../../../src/shared/queues.ts';
import { type FileStore, withFile } from '../../shared/files/file-store.ts';
import { areKeptFiles, type KeptFile } from '../../shared/kept-files.ts';
import { changeOf } from '../../shared/list-changes.ts';
import { latestFollowers } from '../web/followers.ts';
import { storedList } from './stored-list.ts';

export type KeptFiles = ReturnType<typeof followedFiles>;

/** The file that holds the list. */
export const KEPT_LIST = 'a5e46e8b-90c0-4fe1-9daa-5ae9406e83cd';

/** Among so many of the newest stands what was growing when the program was killed. */
const MENDED = 20;
/** So many files are gone through at once. */
const AT_ONCE = 6;

/** What the workspace's files are called, the newest first, with every open page kept in step. */
export function followedFiles(files: FileStore) {
  const list = storedList(files, KEPT_LIST, areKeptFiles);
  const pages = latestFollowers<KeptFile>(
    (tell, page) =>
      // Without the list the page has nothing to show: it comes again.
      list.all().then(tell, () => page.terminate()),
    (all, before) => (before ? changeOf(before, all) : all),
  );
  /** Removed, while the list on the disk still names them: it had no room for a new one. */
  const stillNamed = new Set<string>();
  const forget = async (id: string) => {
    // A mark that stays costs the next start a look.
    if (await succeeds(files.forget(id))) stillNamed.delete(id);
  };

  async function tell() {
    pages.tell(await list.all());
  }

  async function unlist(id: string) {
    const isWritten = await list.note(without([id]));
    if (isWritten) await forget(id);
    else stillNamed.add(id);
  }

  /** From then on the next start removes what is left of them. False: the disk has no room for it. */
  async function unlistAtOnce(ids: readonly string[]): Promise<boolean> {
    const marked = eachOf(ids, AT_ONCE, files.expect);
    if (await succeeds(marked.then(() => list.change(without(ids))))) return true;
    // A folder without room for another name would let none of them be taken out.
    await eachOf(ids, AT_ONCE, forget);
    return false;
  }

  const resize = (id: string, size: number) => (all: readonly KeptFile[]) =>
    all.some(file => file.id === id && file.size !== size)
      ? all.map(file => (file.id === id ? { ...file, size } : file))
      : all;

  return Object.freeze({
    all: list.all,
    /** Its content comes: it goes with the next start unless it is listed by then. */
    async expect(id: string) {
      if (!(await list.all()).some(file => file.id === id)) await files.expect(id);
    },
    /**
     * Lists a file in place of the one of the same id. Fails where the workspace has no content of
     * it: a start may have cleared it away since it came.
     */
    async keep(file: KeptFile) {
      const isHere = await withFile(files, file.id, async () => true);
      if (!isHere) throw new Error('A file without content is not listed.');
      const named = [file.id, ...stillNamed];
      await list.change(all => [file, ...all.filter(({ id }) => id !== file.id)]);
      await Promise.all(named.map(forget));
      await tell();
    },
    /** One that grows, such as a recording, is listed again only after its content is written. */
    async resized(id: string, size: number) {
      const before = await list.all();
      await list.note(resize(id, size));
      if ((await list.all()) !== before) await tell();
    },
    /** With their content. A kill leaves all of them or none, unless the disk is full. */
    async remove(ids: readonly string[]) {
      if (await unlistAtOnce(ids)) {
        await tell();
        return eachOf(ids, AT_ONCE, async id => {
          if (await succeeds(files.remove(id))) await forget(id);
        });
      }
      for (const id of ids) {
        await files.takeOut(id);
        await unlist(id);
        await tell();
      }
    },
    /** Ends what a kill broke off; before any page comes. */
    async mend() {
      const listed = new Set((await list.all()).map(({ id }) => id));
      await files.removeUnlisted(id => listed.has(id));
      for (const id of await files.takenOut()) await unlist(id);
      for (const { id } of (await list.all()).slice(0, MENDED)) {
        // One that is damaged stays listed as it is.
        const size = await withFile(files, id, async file => file.length).catch(() => null);
        if (size !== null) await list.note(resize(id, size));
      }
    },
    follow: pages.follow,
    drop: pages.drop,
  });
}

function without(ids: readonly string[]) {
  const gone = new Set(ids);
  return (all: readonly KeptFile[]) =>
    all.some(({ id }) => gone.has(id)) ? all.filter(({ id }) => !gone.has(id)) : all;
}
