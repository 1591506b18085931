/*
 * Starts the shipped engine program as a process of its own, sends it the start message and talks
 * to it over the port that it answers. The tests then kill it, stop it, hang it or fill its disk,
 * and start it again on the same folder to see what was kept. Two helpers go through a process in
 * between, one to lose the main side and one to get a small disk. A start that is refused answers
 * a code in place of a port.
 */
import { spawn, spawnSync } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, readdir, readFile, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it, onTestFinished } from 'vitest';
import { discard } from '../../../programs/engine/workspace/discarded.ts';
import { engineOf } from '../../../programs/shared/engine-calls.ts';
import { MAX_NOTE_LENGTH } from '../../../programs/shared/notes.ts';
import { childProcessLauncher } from '../../../src/main/local/programs/child-process-launcher.ts';
import { readOptional } from '../../../src/shared/atomic-file.ts';
import {
  type ChildMessage,
  encodeForChannel,
  parseChildMessage,
} from '../../../src/shared/contracts/child-protocol.ts';
import { SHIPPED_LAYOUT } from '../../support/shipped.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const HOP = randomBytes(32);
const KEY = randomBytes(32);

/**
 * Only the database key varies between tests; the backup key stays the same, so a refused start
 * can be put down to the database.
 */
const startMessage = (root: string, database: Uint8Array) => ({
  type: 'kelvora-local/start',
  protocol: 1,
  child: 'engine',
  secrets: { hop: HOP, database, backup: KEY },
  settings: { root, templateDir: SHIPPED_LAYOUT.migrationsRoot },
  peers: {},
});

/** Starts the program as the main side does; answers its first word and the means to talk to it. */
async function start(root: string, database = KEY) {
  const program = childProcessLauncher().launch({
    name: 'engine',
    entry: SHIPPED_LAYOUT.engineEntry,
    args: [],
    env: {},
  });
  onTestFinished(() => program.kill(true));
  // Both listeners are in place before the start message is sent, so neither a quick answer nor an
  // early exit can be missed.
  const exited = new Promise(resolve => program.onExit(resolve));
  const first = new Promise<ChildMessage | null>(resolve =>
    program.onMessage(message => resolve(parseChildMessage(message))),
  );
  program.send(startMessage(root, database));
  const answer = await first;
  // A refused start has no port, and 0 takes its place. The engine in the answer is then of no
  // use, and such tests look at the answer alone.
  const port = answer?.type === 'kelvora-local/ready' ? (answer.port ?? 0) : 0;
  return { program, exited, answer, engine: engineOf({ port, hopSecret: HOP }) };
}

/** A main side that ends by force while its database program hangs. */
async function hangWithoutMainSide(root: string) {
  const message = JSON.stringify(encodeForChannel(startMessage(root, KEY)));
  // With -e, the first argument after the script is process.argv[1]: here the engine's entry,
  // followed by the encoded message. The script passes on the child's process id, by which the
  // test can reach it.
  const script = `
    const child = require('node:child_process').fork(process.argv[1], { env: {} });
    child.on('message', ({ type }) => console.log(child.pid + ' ' + type));
    child.send(JSON.parse(process.argv[2]));`;
  const main = spawn(process.execPath, ['-e', script, SHIPPED_LAYOUT.engineEntry, message]);
  const [said] = await once(main.stdout, 'data');
  const [pid, type] = String(said).trim().split(' ');
  expect(type).toBe('kelvora-local/ready');
  // Stopped before its main side is killed. In the other order it could notice the lost channel
  // and exit, and no hanging program would hold the workspace.
  process.kill(Number(pid), 'SIGSTOP');
  main.kill('SIGKILL');
  await once(main, 'exit');
}

/** In a world of its own, in which the folder lies on a small disk. */
const ON_SMALL_DISK = ['unshare', '--mount', '--map-root-user', 'sh', '-c'] as const;
/**
 * In sh -c, "$0" is the first word after the command, so the folder's path is passed as an
 * argument and needs no quoting of its own.
 */
const MOUNT = 'mount -t tmpfs -o size=32m tmpfs "$0"';
/**
 * Tries the real mount once, in a mount world that ends with the command. Where unshare is missing
 * or not allowed, the status is not 0 and the test is skipped.
 */
const canMount =
  spawnSync(ON_SMALL_DISK[0], [...ON_SMALL_DISK.slice(1), MOUNT, tmpdir()]).status === 0;

/** Answers its port once nothing else finds room there. */
async function startOnFullDisk(root: string): Promise<number> {
  const message = JSON.stringify(encodeForChannel(startMessage(root, KEY)));
  // Waits until the reserve is larger than 10 million bytes, as otherwise the filling would take
  // the room meant for it. Then it adds 4096 bytes at a time until a write fails, and only then
  // prints the port. When its input ends, it stops the engine.
  const script = `
    const fs = require('node:fs');
    const [entry, message, root] = process.argv.slice(1);
    const child = require('node:child_process').fork(entry, { env: {} });
    process.stdin.on('end', () => child.kill()).resume();
    child.on('message', ({ type, port }) => {
      if (type !== 'kelvora-local/ready') return;
      const fill = () => {
        try {
          fs.appendFileSync(root + '/other', Buffer.alloc(4096));
          setImmediate(fill);
        } catch { console.log(String(port)); }
      };
      const wait = setInterval(() => {
        if (!(fs.statSync(root + '/reserve', { throwIfNoEntry: false })?.size > 1e7)) return;
        clearInterval(wait);
        fill();
      }, 20);
    });
    child.send(JSON.parse(message));`;
  const [program, ...words] = ON_SMALL_DISK;
  // The shell mounts the disk and replaces itself with the words after the root, which are Node
  // and its arguments. The engine, as a child of that process, sees the same small disk.
  const inside = [`${MOUNT} && exec "$@"`, root, process.execPath, '-e', script];
  const main = spawn(program, [...words, ...inside, SHIPPED_LAYOUT.engineEntry, message, root]);
  // Ending the input is the sign for the script to stop its child.
  onTestFinished(() => void main.stdin.end());
  const [port] = await once(main.stdout, 'data');
  return Number(port);
}

/**
 * The minute must be a single digit, since it is put behind a fixed 0: 7 gives 00:07, but 10 would
 * give 00:010.
 */
const note = (text: string, minute: number) => ({
  id: randomUUID(),
  text,
  changedAt: `2026-01-01T00:0${minute}:00.000Z`,
});

describe('the engine program', () => {
  it('keeps what it was given across a kill, readable to nobody else', async () => {
    const root = await temporaryFolder();
    const first = await start(root);
    const [older, newer] = [note('an older secret', 1), note('a newer secret', 2)];
    const person = { accountId: randomUUID(), sessions: [{ until: null }] };
    expect(await first.engine.readPerson()).toBeNull();
    // A full disk has no room for a shared index, without which the database would not open.
    expect(await readdir(join(root, 'database'))).toEqual(['workspace.db', 'workspace.db-wal']);
    await first.engine.writePerson(person);
    // The newer note is written first, so the list below can be right only if it goes by the time
    // of change and not by the order of writing.
    await first.engine.writeNote(newer);
    await first.engine.writeNote(older);
    await first.engine.writeNote({ ...older, text: 'an older secret, changed' });
    // Ended by force, without a stop message, so what the second start finds must have been on
    // disk when each write was answered.
    first.program.kill(true);
    await first.exited;

    const second = await start(root);
    expect(await second.engine.readPerson()).toEqual(person);
    expect(await second.engine.listNotes(null)).toEqual({
      notes: [newer, { ...older, text: 'an older secret, changed' }],
      more: false,
    });
    // The words stand in another order and case than in the text, and the newer note, which lacks
    // them, is not found.
    const { notes: found } = await second.engine.findNotes('CHANGED older');
    expect(found.map(({ id }) => id)).toEqual([older.id]);
    await second.engine.removeNote(newer.id);
    // An id that carries SQL is refused as a request, and the count after it shows that no further
    // note was removed.
    await expect(second.engine.removeNote("' OR 1=1")).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_REQUEST_INVALID',
    });
    expect((await second.engine.listNotes(null)).notes).toHaveLength(1);
    second.program.send({ type: 'kelvora-local/stop', reason: 'quit', graceMs: 1000 });
    expect(await second.exited).toEqual({ code: 0, signal: null });
    const files = await readdir(join(root, 'database'));
    // After an orderly stop the journal is folded into the database and gone, so the one file left
    // is the one to search for readable text.
    expect(files).toEqual(['workspace.db']);
    // Both notes contain this word, so it would turn up if the contents were stored in the open.
    expect((await readFile(join(root, 'database', 'workspace.db'))).includes('secret')).toBe(false);
  });

  it('takes notes of the greatest length, and gives few of them at once, each in its turn', async () => {
    const { engine } = await start(await temporaryFolder());
    // In JSON no letter is longer.
    const notes = Array.from({ length: 8 }, (_, minute) =>
      note(`${minute}`.padEnd(MAX_NOTE_LENGTH, '\u0001'), minute),
    ).reverse();
    for (const one of notes) await engine.writeNote(one);
    const first = await engine.listNotes(null);
    // The last note of the first page, by id and time, is the place from which the next page goes
    // on.
    const { id = '', changedAt = '' } = first.notes.at(-1) ?? {};
    const second = await engine.listNotes({ id, changedAt });
    // Five notes fill the first answer and the other three come in the second, which says that
    // there are no more.
    expect([first.notes.length, first.more, second.more]).toEqual([5, true, false]);
    // The pages joined must equal the list from newest to oldest, which also rules out a note that
    // is repeated or skipped at the border.
    expect([...first.notes, ...second.notes]).toEqual(notes);
  });

  it('deletes what a restore replaced and what a kill left once nobody waits for it', async () => {
    const root = await temporaryFolder();
    await mkdir(join(root, 'previous'));
    await writeFile(join(root, 'previous', 'file'), 'x');
    // discard only moves the folder out of the way; deleting it is left to the next start.
    await discard(root, join(root, 'previous'));
    expect(await readdir(root)).toEqual(['discarded']);
    // Names of the kind .backup-under-way.0000000000000000.tmp, as a write of such a note leaves
    // them when it is cut short.
    const halfNotes = ['backup', 'restore'].map(kind => `.${kind}-under-way.${'0'.repeat(16)}.tmp`);
    for (const name of halfNotes) await writeFile(join(root, name), '');
    await start(root);
    const left = async () => (await readdir(root)).filter(name => /^discarded|tmp$/.test(name));
    // The program answers that it is ready before the deleting is done, so the test asks
    // repeatedly.
    await expect.poll(left).toEqual([]);
  });

  it('has room on a full disk at the next start too, in place of what its journal leaves', async () => {
    const root = await temporaryFolder();
    const { program, exited } = await start(root);
    const held = async () => (await readOptional(join(root, 'reserve')))?.length ?? 0;
    // The reserve is filled after the program has said that it is ready, hence the waiting.
    await expect.poll(held).toBeGreaterThan(0);
    const whole = await held();
    // Shrinks the reserve behind the running program's back. It is looked at again after the exit,
    // without another start, so the stopping program has to fill it.
    await truncate(join(root, 'reserve'), 1);
    program.send({ type: 'kelvora-local/stop', reason: 'quit', graceMs: 1000 });
    await exited;
    expect(await held()).toBeGreaterThanOrEqual(whole);
  });

  it.skipIf(!canMount)(
    'keeps a long note that is written on and on while the disk is full',
    async () => {
      const root = await temporaryFolder();
      const engine = engineOf({ port: await startOnFullDisk(root), hopSecret: HOP });
      const long = note('', 1);
      // The text grows by one letter with each write, from 59 below the greatest length up to that
      // length. Each letter takes two bytes in UTF-8, and the id stays the same, so every write
      // replaces the whole long note on a disk without free room.
      for (let letters = 1; letters <= 60; letters += 1) {
        const text = 'א'.repeat(MAX_NOTE_LENGTH - 60 + letters);
        await engine.writeNote({ ...long, text });
      }
      const { notes } = await engine.listNotes(null);
      // One note of the full length means that the last of the sixty writes counted and that none
      // of them made a second note.
      expect(notes.map(({ text }) => text.length)).toEqual([MAX_NOTE_LENGTH]);
    },
  );

  it('takes the workspace from one that hangs and has lost its main side', async () => {
    const root = await temporaryFolder();
    await hangWithoutMainSide(root);
    expect((await start(root)).answer).toMatchObject({ type: 'kelvora-local/ready' });
  });

  it('says why it cannot open the workspace', async () => {
    const root = await temporaryFolder();
    const running = await start(root);
    expect((await start(root)).answer).toMatchObject({ code: 'LOCAL_ENGINE_LOCKED' });
    running.program.kill(true);
    // The lock must be free before the next start; otherwise that one would report a locked
    // workspace and not the wrong key.
    await running.exited;
    expect((await start(root, randomBytes(32))).answer).toMatchObject({
      code: 'LOCAL_ENGINE_DATABASE_KEY_REJECTED',
    });
    await writeFile(join(root, 'restore-under-way'), 'an id');
    // The key is right again here, so the note of an uncompleted restore is what keeps the
    // workspace shut.
    expect((await start(root)).answer).toMatchObject({ code: 'LOCAL_ENGINE_SWITCH_PENDING' });
  });
});
