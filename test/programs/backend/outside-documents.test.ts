/*
 * Checks how a document is opened in an outside program, how its saves come back into the store
 * and when its copy leaves the disk. `workspace` puts real file stores in a temporary folder
 * behind `outsideDocuments`, with a shell whose answers, lock and disk state sit in `main`, so a
 * test can change them between calls. `heardFrom` connects a page over a WebSocket and returns a
 * reader of the last message, which the tests poll because states arrive in their own time.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { followedFiles } from '../../../programs/backend/files/kept-files.ts';
import type { ShellFiles } from '../../../programs/backend/main-side/shell-files.ts';
import { outsideDocuments } from '../../../programs/backend/outside/outside-documents.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import type { OutsideDocument } from '../../../programs/shared/outside-documents.ts';
import type { FilesNotice } from '../../../src/main/local/cloud-files/files-notices.ts';
import { refused } from '../../../src/shared/coded-error.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { type Clock, systemClock } from '../../../src/shared/timers.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const KEY = new Uint8Array(32).fill(3);

/** One document of an open workspace, and a main side that answers as it is told. */
async function workspace({
  // To it every copy has stood still for long.
  clock = { ...systemClock, now: () => Date.now() + 60_000 } as Clock,
} = {}) {
  const folder = await temporaryFolder();
  const root = join(folder, 'copies');
  await mkdir(root);
  const files = fileStore(join(folder, 'files'), KEY);
  const keptFiles = followedFiles(files);
  const id = randomUUID();
  await files.write(id, Readable.from([Buffer.from('first')]));
  await keptFiles.keep({ id, name: 'Plan.docx', size: 5, keptAt: new Date().toISOString() });
  const notices = listenerList<[FilesNotice]>();
  // Read anew at each call, so a test can switch an answer halfway. `keptFiles` and `changeInside`
  // work on the unwrapped `files`; a full disk here stops just the reading of content through the
  // ports.
  const main = { answer: { ok: true } as object, isUnlocked: true, isDiskFull: false };
  const ports = {
    shell: {
      // Opening alone follows `main.answer`; other operations are told that they went well and
      // that `held` is null.
      ask: async (op: string) =>
        op === 'open-working-copy' ? main.answer : { ok: true, held: null },
      onNotice: notices.add,
    } as unknown as ShellFiles,
    files: {
      ...files,
      async open(file: string) {
        if (main.isDiskFull) throw Object.assign(new Error(), { code: 'ENOSPC' });
        return files.open(file);
      },
    },
    keptFiles,
    root,
    records: fileStore(root, KEY, { isFlat: true }),
    isUnlocked: () => main.isUnlocked,
    clock,
  };
  const outside = await outsideDocuments(ports);
  return {
    main,
    notices,
    outside,
    // Gets the same folders, records and shell, but nothing that the first instance holds in
    // memory.
    beginAnew: () => outsideDocuments(ports),
    open: () => outside.open(id),
    changeInside: () => files.write(id, Readable.from([Buffer.from('changed')])),
    // One open document counts twice, since the recursive listing names both its folder and the
    // file within: `abcdefgh` and `abcdefgh/Plan.docx`. Hence the tests expect a length of 2.
    copies: async () =>
      // A file beside the folders is no document that lies open.
      (await readdir(root, { recursive: true })).filter(name => /^[a-z2-7]{8}(?:\W|$)/.test(name)),
    root,
    save: async (text: string) => {
      // A lock file such as `.~lock.Plan.docx#` ends in `#` and so is not taken for the copy.
      // Where no copy lies, the path is the folder itself and the write fails.
      const copy = (await readdir(root, { recursive: true })).find(name => name.endsWith('docx'));
      await writeFile(join(root, copy ?? ''), text);
    },
    size: async () => (await keptFiles.all())[0]?.size,
  };
}

test('only where surely no program has it, a copy goes at once', async () => {
  const { main, open, copies } = await workspace();
  main.answer = refused('LOCAL_FILES_NO_PROGRAM');
  await open();
  expect(await copies()).toEqual([]);
  main.answer = refused('LOCAL_FILES_FAILED');
  await open();
  expect(await copies()).toHaveLength(2);
  // The same answer as at first no longer removes the copy: the open before it ended in a failure
  // that does not rule out a program having the file.
  main.answer = refused('LOCAL_FILES_NO_PROGRAM');
  await open();
  expect(await copies()).toHaveLength(2);
});

/** What its pages know last. */
async function heardFrom({ follow }: Awaited<ReturnType<typeof outsideDocuments>>) {
  const server = createServer().on('upgrade', follow).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which `address()` can name once the server listens.
  await once(server, 'listening');
  const page = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  onTestFinished(() => {
    page.terminate();
    server.close();
  });
  // Null until the first message, then replaced by each later one. Nothing is awaited between
  // making the socket and attaching the handler, so the first message cannot slip past.
  let told: unknown = null;
  page.on('message', data => {
    told = JSON.parse(String(data));
  });
  return () => told;
}

test('a full disk is named as what keeps a document from being opened', async () => {
  const { main, outside, open } = await workspace();
  const told = await heardFrom(outside);
  main.isDiskFull = true;
  // Resolves although `files.open` throws: the failure reaches the page as a state, not the caller
  // as a rejection.
  await open();
  await expect.poll(told).toMatchObject([{ state: 'disk-full' }]);
  main.isDiskFull = false;
  await open();
  await expect.poll(told).toMatchObject([{ state: 'open' }]);
});

test('what keeps a document from being opened is told also where both its versions stay', async () => {
  const { main, outside, open, changeInside, save } = await workspace();
  const told = await heardFrom(outside);
  await open();
  // Now the store and the copy have both moved on from 'first', so neither can replace the other
  // without losing a change.
  await changeInside();
  await save('changed outside');
  // The fresh id names no document of this workspace, so the call is made for the work that ends
  // before it resolves, not for a release.
  await outside.release(randomUUID());
  await expect.poll(told).toMatchObject([{ state: 'both-kept' }]);
  const [parted] = told() as readonly OutsideDocument[];
  main.answer = refused('LOCAL_FILES_FAILED');
  await outside.open(parted?.id ?? '');
  // `toEqual` asks for this entry alone: the failure takes the place of 'both-kept' under the same
  // id.
  await expect.poll(told).toEqual([{ id: parted?.id, state: 'failed' }]);
});

test('a backend that begins anew knows at once which documents are open', async () => {
  const { open, beginAnew } = await workspace({ clock: manualClock(Date.now()) });
  await open();
  await expect.poll(await heardFrom(await beginAnew())).toMatchObject([{ state: 'open' }]);
});

test('what is saved under a cover or a lock comes back after it', async () => {
  const { main, notices, outside, open, save, size } = await workspace();
  await open();
  notices.tell({ kind: 'workspace-cover', state: 'covered' });
  await save('covered');
  await outside.release(randomUUID());
  // The size tells which save has arrived: 'first' has 5 bytes, 'covered' 7 and 'while locked' 12.
  // Still 5 here means that the save waits under the cover.
  expect(await size()).toBe(5);
  notices.tell({ kind: 'workspace-cover', state: 'uncovered' });
  await expect.poll(size).toBe(7);

  main.isUnlocked = false;
  await save('while locked');
  await outside.release(randomUUID());
  expect(await size()).toBe(7);
  // Set before `unlock()`, because the ports ask this flag; work begun by the call would otherwise
  // still find the workspace locked.
  main.isUnlocked = true;
  outside.unlock();
  await expect.poll(size).toBe(12);
});

test('a document that was looked at for a few seconds lies open no longer than any other', async () => {
  const clock = manualClock(Date.now());
  const { outside, open, copies, root } = await workspace({ clock });
  /** What was begun has ended. */
  const pass = async (ms: number) => {
    await clock.advance(ms);
    await outside.remove([randomUUID()]);
  };
  await open();
  await pass(10_000);
  // A folder is listed before what lies in it, so the first entry is the folder's own name.
  const [folder = ''] = await copies();
  const mark = join(root, folder, '.~lock.Plan.docx#');
  await writeFile(mark, '');
  await pass(3_000);
  await rm(mark);
  // Whole minutes, one awaited after the other, let the work of one step end before the next. With
  // the 13 seconds before them, 253 seconds pass in all.
  for (let minute = 0; minute < 4; minute += 1) await pass(60_000);
  expect(await copies()).toEqual([]);
});
