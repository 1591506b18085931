/*
 * Kills the program that keeps outside copies again and again while an editor saves, and checks
 * that the store never holds half a document and ends with the newest. The program is bundled once
 * and forked for each life; the test process plays the editor and reads the same store on its own.
 * `edit` first has a quiet child open the document, then alternates wild children, killed at a
 * random moment, with quiet ones that must catch up. Each way of saving has its own folders, so
 * all three run side by side.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, open, rename, rm, unlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { build } from 'esbuild';
import { expect, onTestFinished, test, vi } from 'vitest';
import { followedFiles } from '../../../programs/backend/files/kept-files.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { KILLS } from '../../support/kills.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms));
const soon = (ms: number) => pause(Math.random() * ms);

/** As long as a true one, with its version at both ends. */
const documentOf = (version: number) =>
  Buffer.from(`PK\x03\x04${version} ${'x'.repeat(200_000)} ${version}PK\x05\x06`, 'latin1');

/** The three ways in which editors save. */
const SAVES: Readonly<Record<string, (file: string, content: Buffer) => Promise<void>>> = {
  async 'by writing over it'(file, content) {
    // Opening with 'w' empties the file at once, and the pauses leave it short for a while. A
    // document with a one-digit version has 200,012 bytes and so takes five writes, the last of 12
    // bytes.
    const handle = await open(file, 'w');
    for (let at = 0; at < content.length; at += 50_000) {
      await handle.write(content.subarray(at, at + 50_000));
      await soon(10);
    }
    await handle.close();
  },
  async 'through another file'(file, content) {
    const other = join(dirname(file), randomUUID().slice(0, 8));
    await writeFile(other, content);
    await soon(10);
    // Until the rename there is no file at this path at all, which must not be taken for a deleted
    // document.
    await unlink(file).catch(() => {});
    await rename(other, file);
  },
  async 'with a lock beside it'(file, content) {
    const lock = join(dirname(file), '.~lock.Plan.docx#');
    await writeFile(lock, 'me');
    // The new content is complete before the rename puts it in place, and the lock lies there from
    // before the first write until after it.
    await writeFile(`${file}.tmp`, content);
    await soon(10);
    await rename(`${file}.tmp`, file);
    await rm(lock);
  },
};

vi.setConfig({ testTimeout: KILLS * 60_000 });
/**
 * Must equal the key in `outside-program.ts`, since both processes read and write the same store.
 */
const KEY = new Uint8Array(32).fill(3);

test('the newest save always comes back whole, in whichever way an editor saves', async () => {
  const folder = await temporaryFolder();
  const program = join(folder, 'program.mjs');
  await build({
    entryPoints: [join(import.meta.dirname, 'outside-program.ts')],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    banner: { js: REQUIRE },
  });
  const children = new Set<ChildProcess>();
  onTestFinished(() => {
    for (const child of children) child.kill('SIGKILL');
  });

  // SIGKILL leaves the child no chance to tidy up. Waiting for its exit keeps two lives from
  // working on the same folders at once.
  async function end(child: ChildProcess) {
    child.kill('SIGKILL');
    await once(child, 'exit');
    children.delete(child);
  }

  async function edit(way: string, save: (file: string, content: Buffer) => Promise<void>) {
    // The order is that in which the program reads its arguments: store, copies, list.
    const paths = ['files', 'copies', 'list'].map(name => join(folder, way, name));
    for (const path of paths) await mkdir(path, { recursive: true });
    const id = randomUUID();
    async function start(mood: 'quiet' | 'wild') {
      const child = fork(program, [...paths, id, mood], {
        stdio: ['ignore', 'pipe', 'ignore', 'ipc'],
      });
      children.add(child);
      // The first message is 'ready', sent once the program is unlocked and listens for the order
      // to open.
      await once(child, 'message');
      return child;
    }

    const store = fileStore(paths[0] ?? '', KEY);
    const first = documentOf(0);
    await store.write(id, Readable.from([first]));
    const plan = { id, name: 'Plan.docx', size: first.length, keptAt: new Date().toISOString() };
    await followedFiles(store).keep(plan);
    const held = async () => {
      const file = await store.open(id);
      const content = file && String(await buffer(file.read()));
      await file?.close();
      return content;
    };

    const opening = await start('quiet');
    opening.send('open');
    // The child prints the path of the copy. It is the one child told to open; later lives have to
    // find the copy by what lies on the disk.
    const [told] = await once(opening.stdout ?? opening, 'data');
    await end(opening);
    let version = 0;
    async function write(saves: number) {
      // `last` is fixed at the start: from version 3, four saves write 4, 5, 6 and 7. The count
      // goes on across lives, so no version comes twice.
      for (const last = version + saves; version < last; await soon(100)) {
        version += 1;
        await save(String(told).trim(), documentOf(version));
      }
    }
    for (let life = 0; life < KILLS; life += 1) {
      // Not awaited yet, so that saves go on while the wild child starts, works and dies.
      const written = write(Math.ceil(Math.random() * 10));
      const killed = await start('wild');
      await soon(500);
      await end(killed);
      // Any version will do here, as long as it is whole: `\1` asks for the same number at the end
      // as at the start, so a mix of two saves fails.
      expect(await held(), way).toMatch(/^PK..(\d+) x{200000} \1PK..$/s);
      await written;
      const calm = await start('quiet');
      // The saves have ended by now, so a child that is left in peace must bring in the very last
      // one.
      await expect.poll(held).toBe(String(documentOf(version)));
      await end(calm);
    }
    expect((await followedFiles(store).all()).map(({ name }) => name)).toEqual(['Plan.docx']);
  }

  await Promise.all(Object.entries(SAVES).map(([way, save]) => edit(way, save)));
});

/** For packages that are bundled into a module. */
const REQUIRE = "import { createRequire } from 'node:module'; const require = createRequire('/');";
