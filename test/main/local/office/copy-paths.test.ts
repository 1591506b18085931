/*
 * Checks, mostly on real folders and links, which paths are accepted as the folder of all copies
 * and as one copy inside it. The tests build a fresh tree holding one copy, disturb it, and
 * compare either the proven paths or a code that names the level at fault. The Windows case keeps
 * the real tree but translates share paths onto it.
 */
import { lstat, mkdir, realpath, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { join, win32 } from 'node:path';
import { describe, expect, test } from 'vitest';
import {
  type PathFiles,
  proveWorkingCopy,
  proveWorkingRoot,
} from '../../../../src/main/local/office/copy-paths.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const PATH = 'abcdefgh/Offer.docx';

async function root({ at = 'wc' } = {}) {
  const top = join(await temporaryFolder(), at);
  await mkdir(join(top, 'abcdefgh'), { recursive: true });
  await writeFile(join(top, PATH), 'first');
  return top;
}

const failed = (code: string) => ({ ok: false, code });

describe('the folder of all copies', () => {
  test.each([
    ['relative', 'wc'],
    ['empty', ''],
    ['with a NUL', '/wc\0'],
    ['too long', `/${'a'.repeat(1_024)}`],
    ['a file', import.meta.filename],
  ])('is refused: %s', async (_, path) => {
    expect(await proveWorkingRoot(path)).toEqual(failed('root-refused'));
  });

  test('may lie below a link, but be none', async () => {
    const top = await root();
    const folder = await temporaryFolder();
    // This link stands in the middle of the path way/wc, and the answer is the resolved folder.
    // The next link is itself the last step of its path, which is refused although it leads to the
    // same folder.
    await symlink(join(top, '..'), join(folder, 'way'));
    await symlink(top, join(folder, 'link'));
    expect(await proveWorkingRoot(join(folder, 'way', 'wc'))).toEqual({ ok: true, root: top });
    expect(await proveWorkingRoot(join(folder, 'link'))).toEqual(failed('root-refused'));
    expect(await proveWorkingRoot(join(folder, 'none'))).toEqual(failed('root-missing'));
  });
});

describe('a copy', () => {
  test('is proven where it stands, and another in its place is another one', async () => {
    const top = await root();
    const first = await proveWorkingCopy(top, PATH);
    expect(first).toMatchObject({
      copy: { folder: join(top, 'abcdefgh'), file: join(top, PATH) },
    });
    expect(await proveWorkingCopy(top, PATH)).toEqual(first);
    await rm(join(top, PATH));
    // The new text is as long as 'first', so the size cannot tell the two files apart; the
    // identity has to.
    await writeFile(join(top, PATH), 'other');
    const second = await proveWorkingCopy(top, PATH);
    expect(second.ok && first.ok && second.copy.identity !== first.copy.identity).toBe(true);
  });

  // The content stays reachable under the old name, so a check that follows links would notice
  // nothing.
  const linked = async (path: string) => {
    await rename(path, `${path}-moved`);
    await symlink(`${path}-moved`, path);
  };
  test.each<[string, (top: string) => Promise<unknown>, string]>([
    ['its folder is a link', top => linked(join(top, 'abcdefgh')), 'folder-refused'],
    ['it is a link', top => linked(join(top, PATH)), 'copy-refused'],
    [
      'it is a folder',
      top => rm(join(top, PATH)).then(() => mkdir(join(top, PATH))),
      'copy-refused',
    ],
    ['it is not there', top => rm(join(top, PATH)), 'copy-missing'],
    [
      'its folder is not there',
      top => rm(join(top, 'abcdefgh'), { recursive: true }),
      'folder-missing',
    ],
    ['nothing is there', top => rm(top, { recursive: true }), 'root-missing'],
  ])('is refused where %s', async (_, change, code) => {
    const top = await root();
    await change(top);
    expect(await proveWorkingCopy(top, PATH)).toEqual(failed(code));
  });

  test('is refused out of its folder', async () => {
    // One path climbs back out of its folder, one starts above the root, and one uses a backslash
    // as separator.
    for (const path of ['abcdefgh/../x.docx', '../abcdefgh/x.docx', 'abcdefgh\\x.docx']) {
      expect(await proveWorkingCopy(await root(), path)).toEqual(failed('shape'));
    }
  });

  test('on Windows goes by its exact name, in either long form of a path', async () => {
    const real = await root();
    // Splitting \\server\share\wc at backslashes gives two empty pieces, then server, share and
    // wc. Dropping four pieces leaves wc and what follows, which is looked up beside the real
    // root.
    const here = (path: string) => join(real, '..', ...path.split('\\').slice(4));
    const files = (form: (path: string) => string): PathFiles => ({
      lstat: path => lstat(here(path), { bigint: true }),
      realpath: async path => form(path),
    });
    const prove = (form: (path: string) => string) =>
      proveWorkingCopy('\\\\server\\share\\wc', PATH, { platform: 'win32', files: files(form) });

    expect(await prove(path => `\\\\?\\UNC\\${path.slice(2)}`)).toMatchObject({
      copy: { file: win32.join('\\\\server\\share\\wc', 'abcdefgh', 'Offer.docx') },
    });
    // The replacement touches the file's path alone, since neither the root nor the folder
    // contains 'Offer'. That is why the code is copy-refused and not one for a higher level.
    expect(await prove(path => path.replace('Offer', 'OFFER'))).toEqual(failed('copy-refused'));
    expect(await realpath(real)).toBe(real);
  });
});
