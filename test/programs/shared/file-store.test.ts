/*
 * Runs a keyed file store against a real temporary folder, streaming content in by pieces and
 * comparing what streams back byte for byte. The tests share one root and one store, made before
 * the first of them and removed after the last. They stay apart because each works under a fresh
 * UUID. Some then reach behind the store to the file on disk, to list, alter or cut it.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { type FileStore, fileStore } from '../../../programs/shared/files/file-store.ts';

const KEY = randomBytes(32);
/**
 * The lengths and ranges below lie just before, on and just after multiples of these 65,536 bytes,
 * where an error by one would show.
 */
const FRAME = 64 * 1024;
let root: string;
let store: FileStore;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'file-store-'));
  store = fileStore(root, KEY);
});
afterAll(() => rm(root, { recursive: true }));

/**
 * 50,000 does not divide a frame, so pieces straddle its edge: FRAME + 1 bytes come as 50,000 and
 * 15,537. An empty buffer yields no piece at all.
 */
async function* inPieces(content: Buffer, length = 50_000) {
  for (let at = 0; at < content.length; at += length) yield content.subarray(at, at + length);
}

async function readBack(id: string, start?: number, end?: number, from = store) {
  const file = await from.open(id);
  if (!file) return null;
  try {
    const parts: Buffer[] = [];
    for await (const part of file.read(start, end)) parts.push(part);
    return Buffer.concat(parts);
  } finally {
    await file.close();
  }
}

const pathOf = (id: string) => join(root, id.slice(0, 2), id);

describe('the file store', () => {
  it.each([0, 1, FRAME - 1, FRAME, FRAME + 1, 3 * FRAME])('gives back %i bytes', async length => {
    const id = randomUUID();
    const content = randomBytes(length);
    expect(await store.write(id, inPieces(content))).toBe(length);
    expect(await readBack(id)).toEqual(content);
  });

  // The end is exclusive, as in subarray, and may lie past the content: of 131,081 bytes, the
  // range from 2 * FRAME + 5 gives the last 4. Equal ends give nothing.
  it.each([
    [0, 1],
    [FRAME - 1, FRAME + 1],
    [FRAME, 2 * FRAME],
    [2 * FRAME + 5, 10 * FRAME],
    [FRAME, FRAME],
  ])('reads the range from %i to %i', async (start, end) => {
    const id = randomUUID();
    const content = randomBytes(2 * FRAME + 9);
    await store.write(id, inPieces(content));
    expect(await readBack(id, start, end)).toEqual(content.subarray(start, end));
  });

  it('keeps the old content when a write breaks off, and nothing of the new', async () => {
    const id = randomUUID();
    const content = Buffer.from('old');
    await store.write(id, inPieces(content));
    const broken = (async function* () {
      yield randomBytes(FRAME * 2);
      throw new Error('the line broke');
    })();
    await expect(store.write(id, broken)).rejects.toThrow('the line broke');
    expect(await readBack(id)).toEqual(content);
    // Files whose ids begin with the same two characters share this folder, so only names that
    // start with this id count.
    const names = await readdir(join(root, id.slice(0, 2)));
    expect(names.filter(name => name.startsWith(id))).toEqual([id]);
  });

  it('removes a file, also one that is not there', async () => {
    const id = randomUUID();
    await store.write(id, inPieces(Buffer.from('old')));
    await store.remove(id);
    await store.remove(id);
    expect(await readBack(id)).toBeNull();
  });

  it('tells damage from another key', async () => {
    const id = randomUUID();
    await store.write(id, inPieces(randomBytes(2 * FRAME)));
    const other = fileStore(root, randomBytes(32));
    await expect(readBack(id, 0, 1, other)).rejects.toMatchObject({ reason: 'other-key' });
    const sealed = await readFile(pathOf(id));
    // One flipped bit is enough to count as damage.
    sealed[100] = (sealed[100] ?? 0) ^ 1;
    await writeFile(pathOf(id), sealed);
    await expect(readBack(id)).rejects.toMatchObject({ reason: 'damaged' });
    await truncate(pathOf(id), 40);
    await expect(readBack(id)).rejects.toMatchObject({ reason: 'damaged' });
  });

  it('knows no file outside its folder', async () => {
    expect(await store.open(randomUUID())).toBeNull();
    await expect(store.open('../../etc/passwd')).rejects.toThrow('UUID');
  });
});
