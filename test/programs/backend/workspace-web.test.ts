/*
 * Speaks to a running backend over HTTP and WebSocket as a page would, and checks what it serves,
 * refuses and keeps across locks and restarts. A fresh backend is unlocked before each test, and
 * its session token goes into `cookie`, which `headers` reads together with the hop secret. `ask`
 * sends single requests and `listening` gathers the changes to notes. Tests that lock and unlock
 * must put the new token into `cookie` before they go on.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { DELETED_NOTES_FILE, DESK_FILE } from '../../../programs/shared/desk.ts';
import type { NoteChange } from '../../../programs/shared/notes.ts';
import type { Session } from '../../../src/shared/contracts/account-messages.ts';
import { ACCOUNT, DEVICE } from './account-service.ts';
import { runningBackend } from './running-backend.ts';

let backend: Awaited<ReturnType<typeof runningBackend>>;
let cookie: string;
beforeEach(async () => {
  backend = await runningBackend({
    accountId: ACCOUNT,
    issuer: 'https://account.example',
    deviceId: DEVICE,
    language: 'en',
    createdAt: new Date(0).toISOString(),
    sessions: [],
  });
  const { session } = await backend.ask('unlock', { method: 'pin' });
  // The language cookie stands first, so the backend has to find the session among other cookies.
  cookie = `app_language=he; auth_token=${(session as Session).token}`;
});
afterEach(() => backend.close());

/**
 * A function, since the cookie changes with each unlock and the backend with each test.
 */
const headers = () => ({ 'x-kelvora-local-hop': backend.hop, cookie });

/**
 * `changed` is spread last and so overrides the usual headers. The header checks below run for
 * every answer, refusals included.
 */
async function ask(method: string, path: string, body?: BodyInit, changed: object = {}) {
  const answer = await fetch(`http://${backend.address}/ws/${path}`, {
    method,
    headers: { ...headers(), ...changed },
    body: body ?? null,
  });
  // A link may open any of them as a page on the workspace's own origin.
  expect(answer.headers.get('content-security-policy')).toMatch(/^default-src 'none'/);
  if (answer.status === 200) expect(answer.headers.get('content-type')).not.toBeNull();
  return answer;
}

/** A page that listens: each call answers the next changes it is told, or how it was cut off. */
function listening() {
  const page = new WebSocket(`ws://${backend.address}/ws/notes`, { headers: headers() });
  const told: unknown[] = [];
  const waiting: ((value: unknown) => void)[] = [];
  // Hands a value to the reader that has waited longest, or stores it if none waits. One of the
  // two queues is thus empty at any time, and no change is lost or told twice.
  const tell = (value: unknown) => (waiting.shift() ?? (next => told.push(next)))(value);
  page.on('message', data =>
    tell(JSON.parse(String(data)).map(({ note }: NoteChange) => note?.text ?? null)),
  );
  // A refused handshake never opens the socket; its status, such as 401, comes out as the next
  // value instead.
  page.on('unexpected-response', (_, { statusCode }) => tell(statusCode));
  page.on('close', () => tell('closed'));
  // An 'error' event without a listener would be thrown and end the test.
  page.on('error', () => {});
  return () =>
    new Promise(resolve => {
      if (told.length > 0) resolve(told.shift());
      else waiting.push(resolve);
    });
}

describe('nothing is served', () => {
  // The first case still sends a valid cookie and gets 403; the others send the right hop secret
  // and get 401. Two sessions in one cookie count as none.
  test.each([
    ['without the hop secret', { 'x-kelvora-local-hop': '' }, 403],
    ['without a session', { cookie: '' }, 401],
    ['with two sessions', { cookie: 'auth_token=a.b.c; auth_token=a.b.c' }, 401],
    ['with a made-up session', { cookie: 'auth_token=e30.e30.AAAA' }, 401],
  ])('%s', async (_, changed, status) => {
    expect((await ask('GET', 'session', undefined, changed)).status).toBe(status);
  });

  test('once the session is locked, and a restart does not bring it back', async () => {
    const next = listening();
    expect(await next()).toEqual([]);
    await backend.restart();
    // The cookie from before the restart still works, so it is the lock further down, and not the
    // restart, that ends the session.
    expect((await ask('GET', 'session')).status).toBe(200);
    const nextNow = listening();
    expect(await nextNow()).toEqual([]);
    await backend.ask('lock', { reason: 'idle' });
    expect(await nextNow()).toBe('closed');
    expect((await ask('GET', 'session')).status).toBe(401);
    expect(await listening()()).toBe(401);
    await backend.restart();
    expect((await ask('GET', 'session')).status).toBe(401);
  });
});

test('notes reach every open page', async () => {
  const [one, other] = [listening(), listening()];
  // Both pages must have heard the empty list before the write; otherwise the note could come with
  // their first message.
  expect([await one(), await other()]).toEqual([[], []]);
  const id = randomUUID();
  const written = await ask('PUT', `notes/${id}`, JSON.stringify({ text: 'milk' }));
  expect(await written.json()).toEqual({ revision: 1 });
  expect([await one(), await other()]).toEqual([['milk'], ['milk']]);
  const listed = await (await ask('GET', 'notes')).json();
  expect(listed).toMatchObject({ notes: [{ id, text: 'milk' }], more: false });
  const find = async (words: string) =>
    (await ask('POST', 'notes', JSON.stringify({ words }))).json();
  expect([(await find('mil')).notes, (await find('tea')).notes]).toMatchObject([[{ id }], []]);
  await ask('DELETE', `notes/${id}`);
  // A deleted note is told without a note, which `listening` turns into null.
  expect([await one(), await other()]).toEqual([[null], [null]]);
});

test('a note that a full disk refused is there again after a lock, for the page that comes first', async () => {
  const [kept, refused] = [randomUUID(), randomUUID()];
  const notes = async () => (await ask('GET', 'notes')).json();
  // The engine now refuses both notes. Just the one named `kept` is sent again later, so `refused`
  // alone must turn up as `unkept`.
  backend.engine.failing = true;
  for (const id of [kept, refused]) {
    expect((await ask('PUT', `notes/${id}`, '{"text":"milk"}')).status).toBe(500);
  }
  backend.engine.failing = false;
  await ask('PUT', `notes/${kept}`, '{"text":"milk"}');
  // Its own page still tries again.
  expect(await notes()).not.toHaveProperty('unkept');
  await backend.ask('lock', { reason: 'idle' });
  const { session } = await backend.ask('unlock', { method: 'pin' });
  cookie = `auth_token=${(session as Session).token}`;
  expect(await notes()).toMatchObject({ unkept: [{ id: refused, text: 'milk' }] });
  // The first listing after the unlock has handed the note over, so the next one no longer
  // mentions it.
  expect(await notes()).not.toHaveProperty('unkept');
});

test.each([
  ['the desk is', DESK_FILE],
  ['deleted notes are', DELETED_NOTES_FILE],
])(
  '%s there after a lock, also where a full disk refused it, and begun anew once damaged',
  async (_, id) => {
    const left = async () => (await ask('GET', `files/${id}`)).text();
    const folder = join(backend.root, id.slice(0, 2));
    // A plain file lies where the folder for this id belongs, so the content cannot be stored and
    // the answer is 500.
    await writeFile(folder, 'no room');
    expect((await ask('PUT', `files/${id}`, 'as left')).status).toBe(500);
    await backend.ask('lock', { reason: 'idle' });
    const { session } = await backend.ask('unlock', { method: 'pin' });
    cookie = `auth_token=${(session as Session).token}`;
    // Nothing reached the disk, so this answer must come from what the backend itself kept across
    // the lock.
    expect(await left()).toBe('as left');
    await rm(folder);
    expect((await ask('PUT', `files/${id}`, 'later')).status).toBe(200);
    expect(await left()).toBe('later');

    const sealed = await readFile(join(folder, id));
    // Overwrites bytes 40 to 59 of the sealed file. It can no longer be read as what was written,
    // and the answer is 404, as for a file that is not there.
    await writeFile(join(folder, id), sealed.fill(0, 40, 60));
    expect((await ask('GET', `files/${id}`)).status).toBe(404);
  },
);

test('files go by their names on every page, also those that were listed long ago', async () => {
  const old = { id: randomUUID(), name: 'old.txt', size: 3, keptAt: new Date(0).toISOString() };
  await ask('PUT', `files/${old.id}`, 'old');
  await ask('PUT', 'files/a5e46e8b-90c0-4fe1-9daa-5ae9406e83cd', JSON.stringify([old]));
  // The list was written straight into the store; the restart makes the backend read it from
  // there.
  await backend.restart();
  const page = new WebSocket(`ws://${backend.address}/ws/kept`, { headers: headers() });
  const told: unknown[] = [];
  page.on('message', data => told.push(JSON.parse(String(data))));
  await expect.poll(() => told).toEqual([[old]]);

  const file = { ...old, id: randomUUID(), name: 'תכנית.docx' };
  // The id in the path is that of another file than the one in the body, so the entry is refused
  // and no change is told.
  expect((await ask('PUT', `kept/${old.id}`, JSON.stringify(file))).status).toBe(400);
  await ask('PUT', `files/${file.id}`, 'new');
  await ask('PUT', `kept/${file.id}`, JSON.stringify(file));
  await ask('PUT', `kept/${old.id}`, JSON.stringify({ ...old, size: 4 }));
  await ask('DELETE', 'kept', JSON.stringify([file.id]));
  const grown = { ...old, size: 4 };
  // Only where the list changed is told: thousands may stand in it.
  await expect
    .poll(() => told.slice(1))
    .toEqual([
      { at: 0, gone: 0, come: [file] },
      { at: 0, gone: 2, come: [grown, file] },
      { at: 1, gone: 1, come: [] },
    ]);
  // Taking a file off the list has removed its content too.
  expect((await ask('GET', `files/${file.id}`)).status).toBe(404);
  page.terminate();
});

test('a page that is slow to hear is told only how each note ended', async () => {
  const page = new WebSocket(`ws://${backend.address}/ws/notes`, { headers: headers() });
  // The first message has to be in before the pause, so that just the changes pile up.
  await once(page, 'message');
  page.pause();
  const id = randomUUID();
  // The character takes three bytes in UTF-8, so a note has about 60,000 bytes and 150 of them
  // about 9 million, more than should queue up for a page that does not read.
  const long = JSON.stringify({ text: '長'.repeat(20_000) });
  await Promise.all(Array.from({ length: 150 }, () => ask('PUT', `notes/${id}`, long)));
  const told: NoteChange[][] = [];
  page.on('message', data => told.push(JSON.parse(String(data))));
  page.resume();
  // The last revision must arrive, while fewer than 150 messages show that changes in between were
  // merged.
  await expect.poll(() => told.at(-1)?.at(-1)?.revision).toBe(150);
  expect(told.length).toBeLessThan(150);
  page.terminate();
});

// The 700,000 spaces are no JSON either, yet the answer is 413 and not 400: size is judged before
// content. `fetch` itself resolves `notes/../person` to `person`, while `%2f` reaches the backend
// as it stands.
test.each([
  ['PUT', `notes/${randomUUID()}`, '{"text":1}', 400],
  ['PUT', `notes/${randomUUID()}`, '{', 400],
  ['PUT', `notes/${randomUUID()}`, ' '.repeat(700_000), 413],
  ['PUT', 'notes/../person', '{"text":""}', 404],
  ['GET', "notes?id=' OR 1=1", undefined, 400],
  ['POST', 'session', '', 404],
  ['GET', `files/${randomUUID()}`, undefined, 404],
  ['GET', 'files/..%2f..%2fetc', undefined, 404],
])('%s %s is refused', async (method, path, body, status) => {
  expect((await ask(method, path, body)).status).toBe(status);
});

describe('files', () => {
  test('lie sealed on the disk and come back whole', async () => {
    const [id, content] = [randomUUID(), randomBytes(200_000)];
    const written = await ask('PUT', `files/${id}`, content);
    expect(await written.json()).toEqual({ length: content.length });
    // Looks for the end of the name, because the file lies in a folder named after the first two
    // characters of its id.
    const [stored = ''] = (await readdir(backend.root, { recursive: true })).filter(name =>
      name.endsWith(id),
    );
    const sealed = await readFile(join(backend.root, stored));
    // The content is random, so finding its first 32 bytes in the stored file could only mean that
    // it lies there unsealed.
    expect(sealed.includes(content.subarray(0, 32))).toBe(false);
    const read = await ask('GET', `files/${id}`);
    expect(read.headers.get('content-disposition')).toBe('attachment');
    expect(Buffer.from(await read.arrayBuffer()).equals(content)).toBe(true);
    await ask('DELETE', `files/${id}`);
    expect((await ask('GET', `files/${id}`)).status).toBe(404);
  });

  test('are shown by the engine as what they are, or a part of them, and run nothing', async () => {
    // The content goes up before the entry that lists it; `length` counts bytes rightly here
    // because the texts are plain ASCII.
    const keep = async (name: string, content: string) => {
      const id = randomUUID();
      await ask('PUT', `files/${id}`, content);
      const file = { id, name, size: content.length, keptAt: new Date(0).toISOString() };
      await ask('PUT', `kept/${id}`, JSON.stringify(file));
      return id;
    };
    const film = await keep('סרט.MP4', '0123456789');
    const part = async (range: string) => {
      const { status, headers } = await ask('GET', `kept/${film}/x.mp4`, undefined, { range });
      return [status, headers.get('content-range')];
    };
    const whole = await ask('GET', `kept/${film}`);
    expect([await whole.text(), whole.headers.get('content-type')]).toEqual([
      '0123456789',
      'video/mp4',
    ]);
    const middle = await ask('GET', `kept/${film}`, undefined, { range: 'bytes=2-4' });
    expect(await middle.text()).toBe('234');
    // Of ten bytes, `8-` gives 8 to 9 and `-3` the last three, 7 to 9. `4-99` is cut off at 9, and
    // `10-` begins behind the end, so it gets 416 with the full length.
    expect(
      await Promise.all(['bytes=8-', 'bytes=-3', 'bytes=4-99', 'bytes=10-'].map(part)),
    ).toEqual([
      [206, 'bytes 8-9/10'],
      [206, 'bytes 7-9/10'],
      [206, 'bytes 4-9/10'],
      [416, 'bytes */10'],
    ]);

    // A page of HTML is served as plain text, so a browser shows its source. An SVG stays an
    // image, and the sandbox keeps scripts in it from running.
    for (const [name, type] of [
      ['page.html', 'text/plain'],
      ['logo.svg', 'image/svg+xml'],
    ] as const) {
      const { headers } = await ask('GET', `kept/${await keep(name, '<svg/>')}`);
      expect(headers.get('content-type')).toBe(type);
      expect(headers.get('content-security-policy')).toMatch(/default-src 'none';.*; sandbox$/);
    }
    // Stored but never listed, so the path for kept files does not know it.
    const unlisted = randomUUID();
    await ask('PUT', `files/${unlisted}`, 'a draft');
    expect((await ask('GET', `kept/${unlisted}`)).status).toBe(404);
  });

  test('stay as they were when an upload breaks off', async () => {
    const id = randomUUID();
    await ask('PUT', `files/${id}`, 'old');
    // Promises 1,000 bytes and sends three, so the upload stays open until it is destroyed.
    const upload = request(`http://${backend.address}/ws/files/${id}`, {
      method: 'PUT',
      headers: { ...headers(), 'content-length': 1000 },
    });
    // Destroying the request raises an error, which would be thrown if nobody listened.
    upload.on('error', () => {});
    const lying = async () => (await readdir(backend.root, { recursive: true })).length;
    upload.write('new');
    // The folder and the old file make two entries; the third is the unfinished upload, which must
    // go when the connection breaks.
    await expect.poll(lying).toBe(3);
    upload.destroy();
    await expect.poll(lying).toBe(2);
    // Lies there as a killed run would leave it; the restart has to clear it away and keep the
    // folder of the finished file.
    await writeFile(join(backend.root, 'killed.unfinished'), 'half');
    await backend.restart();
    expect(await readdir(backend.root)).toEqual([id.slice(0, 2)]);
    expect(await (await ask('GET', `files/${id}`)).text()).toBe('old');
  });
});

test('what a page had under way is told to the pages that come after a kill, but in no backup', async () => {
  // Taken before the task is written. The same listing afterwards shows that the task is kept
  // outside the folder of files.
  const backedUp = await readdir(backend.root);
  const id = randomUUID();
  const task = { id, kind: 'adding', names: ['Film'], begunAt: new Date(0).toISOString() };
  // Opens a new page each time, since the first message tells what is under way at that moment.
  const told = async () => {
    const page = new WebSocket(`ws://${backend.address}/ws/tasks`, { headers: headers() });
    const [data] = await once(page, 'message');
    page.terminate();
    return JSON.parse(String(data));
  };
  expect((await ask('PUT', `tasks/${id}`, JSON.stringify(task))).status).toBe(204);
  await backend.restart();
  expect(await told()).toEqual([task]);
  expect(await readdir(backend.root)).toEqual(backedUp);
  await ask('DELETE', `tasks/${id}`);
  expect(await told()).toEqual([]);
});
