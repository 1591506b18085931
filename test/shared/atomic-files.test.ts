/*
 * Tests durable file writing on a real disk, with link, rename and open wrapped so that single
 * calls can be refused or counted. Unless a test says otherwise the wrappers call the real
 * functions. Most tests read the folder or its files afterwards, since a leftover temporary file
 * or a changed target is what would betray a fault.
 */
import * as fs from 'node:fs/promises';
import { join, relative } from 'node:path';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import {
  keepCopyNoReplace,
  makeFolderDurably,
  readOptional,
  removeStaleTemporaryFiles,
  writeFileAtomic,
} from '../../src/shared/atomic-file.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

vi.mock('node:fs/promises', async original => {
  const real = await original<typeof fs>();
  return { ...real, open: vi.fn(real.open), link: vi.fn(real.link), rename: vi.fn(real.rename) };
});

const refusal = (code: string) => Object.assign(new Error(code), { code });
const exists = { name: 'AtomicTargetExistsError', code: 'LOCAL_ATOMIC_TARGET_EXISTS' };

// Resetting forgets the calls and any refusals, and puts back the real function that each mock was
// made with.
beforeEach(() => {
  vi.mocked(fs.link).mockReset();
  vi.mocked(fs.rename).mockReset();
  vi.mocked(fs.open).mockReset();
});

describe('an atomic write', () => {
  it('replaces the whole file, its mode too', async () => {
    const folder = await temporaryFolder();
    const target = join(folder, 'file');
    // Longer than the new content, so a tail left over from it would show.
    await fs.writeFile(target, 'earlier and longer', { mode: 0o644 });
    await writeFileAtomic(target, 'new');
    expect(await fs.readFile(target, 'utf8')).toBe('new');
    expect((await fs.stat(target)).mode & 0o777).toBe(0o600);
    await writeFileAtomic(target, '');
    expect(await readOptional(target)).toHaveLength(0);
    expect(await fs.readdir(folder)).toEqual(['file']);
  });

  it('leaves the old file and nothing else when it fails before it is published', async () => {
    const folder = await temporaryFolder();
    const target = join(folder, 'file');
    await fs.writeFile(target, 'old');
    // Called with the temporary file's path once the content is complete there but the target is
    // still the old one.
    const beforePublish = async (temporary: string) => {
      expect(await fs.readFile(temporary, 'utf8')).toBe('new');
      throw new Error('stopped');
    };
    await expect(writeFileAtomic(target, 'new', { beforePublish })).rejects.toThrow('stopped');
    expect(await fs.readFile(target, 'utf8')).toBe('old');
    expect(await fs.readdir(folder)).toEqual(['file']);
  });

  // With null, links work. The two codes make each link fail, and the promise not to replace must
  // hold all the same.
  const disks = [null, 'EPERM', 'EISDIR'];
  it.each(disks)('never replaces when told so (a disk says to links: %s)', async code => {
    if (code) vi.mocked(fs.link).mockRejectedValue(refusal(code));
    const folder = await temporaryFolder();
    const target = join(folder, 'file');
    await writeFileAtomic(target, 'first', { noReplace: true });
    const second = writeFileAtomic(target, 'second', { noReplace: true });
    await expect(second).rejects.toMatchObject({
      ...exists,
      message: 'Refusing to replace an existing file: file',
    });
    expect(await fs.readFile(target, 'utf8')).toBe('first');
    expect(await fs.readdir(folder)).toEqual(['file']);
  });

  it('waits on Windows for a program that holds the target, but not for ever', async () => {
    const target = join(await temporaryFolder(), 'file');
    // The imported open is the mock itself and would call itself without end. Linux refuses to
    // open a folder with r+, which code told that it runs on Windows may ask for, so r is used
    // instead.
    const { open } = await vi.importActual<typeof fs>('node:fs/promises');
    vi.mocked(fs.open).mockImplementation((path, flags, mode) =>
      open(path, flags === 'r+' ? 'r' : flags, mode),
    );
    // Refuses once only, so the second try reaches the real rename.
    vi.mocked(fs.rename).mockRejectedValueOnce(refusal('EBUSY'));
    await writeFileAtomic(target, 'data', { platform: 'win32' });
    expect(await fs.readFile(target, 'utf8')).toBe('data');

    vi.mocked(fs.rename).mockClear().mockRejectedValue(refusal('EBUSY'));
    const held = writeFileAtomic(target, 'later', { platform: 'win32' });
    await expect(held).rejects.toMatchObject({ code: 'EBUSY' });
    // Windows gets eight tries before the last error is passed on. Elsewhere the first refusal is
    // final, which makes nine in all.
    expect(fs.rename).toHaveBeenCalledTimes(8);
    const elsewhere = writeFileAtomic(target, 'later', { platform: 'linux' });
    await expect(elsewhere).rejects.toMatchObject({ code: 'EBUSY' });
    expect(fs.rename).toHaveBeenCalledTimes(9);
  });
});

it('puts every folder that gained an entry on disk', async () => {
  const root = await temporaryFolder();
  await makeFolderDurably(join(root, 'a', 'b', 'c'));
  const flushed = () => vi.mocked(fs.open).mock.calls.map(([path]) => relative(root, String(path)));
  // Making a/b/c adds an entry to the root, to a and to a/b, and each of these is opened. c is new
  // but empty, so it is not. Asking again for a, which exists, opens nothing more.
  expect(flushed()).toEqual(['', 'a', join('a', 'b')]);
  expect((await fs.stat(join(root, 'a'))).mode & 0o777).toBe(0o700);
  await makeFolderDurably(join(root, 'a'));
  expect(flushed()).toHaveLength(3);
});

it.each([true, false])('keeps a copy under a free name only (hard links: %s)', async links => {
  if (!links) vi.mocked(fs.link).mockRejectedValue(refusal('ENOTSUP'));
  const folder = await temporaryFolder();
  const [source, target] = [join(folder, 'source'), join(folder, 'target')];
  await fs.writeFile(source, 'kept');
  await keepCopyNoReplace(source, target);
  // With a hard link both names share one file, and writing in place would change the copy too.
  // The atomic write puts a new file under the source's name and leaves the copy alone.
  await writeFileAtomic(source, 'new');
  expect(await fs.readFile(target, 'utf8')).toBe('kept');
  await expect(keepCopyNoReplace(source, target)).rejects.toMatchObject(exists);
});

it('sweeps the leftovers of the named files and no others', async () => {
  const folder = await temporaryFolder();
  const leftover = '.a.json.0123456789abcdef.tmp';
  // Each differs in one point from a leftover, which has 16 lowercase hex digits: capitals, 15
  // digits, 17, none, a file not named, and the file itself.
  const others = [
    '.a.json.0123456789ABCDEF.tmp',
    '.a.json.0123456789abcde.tmp',
    '.a.json.0123456789abcdef0.tmp',
    '.a.json..tmp',
    '.b.json.0123456789abcdef.tmp',
    'a.json',
  ];
  for (const name of [leftover, ...others]) await fs.writeFile(join(folder, name), '');
  expect(await removeStaleTemporaryFiles(folder, ['a.json'])).toEqual([leftover]);
  expect((await fs.readdir(folder)).sort()).toEqual(others.sort());
  // A folder that does not exist counts as one without leftovers.
  expect(await removeStaleTemporaryFiles(join(folder, 'none'), ['a.json'])).toEqual([]);
});
