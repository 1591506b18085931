import { once } from 'node:events';
import { chmodSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import {
  developmentKeyStore,
  type KeyStore,
  systemKeyStore,
} from '../../src/platform/key-store.ts';
import { lacks, signIn } from '../support/key-ring.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

const SECRET = 'installation key: מפתח';

/** A full disk takes a file's name and nothing of what it should hold. */
const disk = vi.hoisted(() => ({ isFull: false }));
vi.mock('node:fs', async load => {
  const fs = await load<typeof import('node:fs')>();
  const write: typeof fs.writeFileSync = (file, data, options) => {
    fs.writeFileSync(file, disk.isFull ? '' : data, options);
    if (disk.isFull) throw Object.assign(new Error('full'), { code: 'ENOSPC' });
  };
  return { ...fs, writeFileSync: write };
});

function expectSeals(store: KeyStore, again: KeyStore) {
  expect(store.status()).toBe('available');
  const sealed = store.seal(SECRET);
  expect(Buffer.from(sealed).includes('installation')).toBe(false);
  expect(store.seal(SECRET)).not.toEqual(sealed);
  expect(again.open(sealed)).toBe(SECRET);
  const changed = Buffer.from(sealed);
  changed[changed.length - 1] = (changed.at(-1) ?? 0) ^ 1;
  expect(() => again.open(changed)).toThrow();
  expect(() => again.open(sealed.subarray(0, 20))).toThrow();
}

test.skipIf(lacks.length > 0)(
  `the key lies in the true store of the system${lacks.map(name => ` (${name} is not installed)`)}`,
  async () => {
    const bus = await signIn(await temporaryFolder());
    const store = systemKeyStore('Test');
    expectSeals(store, systemKeyStore('Test'));
    const sealed = store.seal(SECRET);
    expect(() => systemKeyStore('Another').open(sealed)).toThrow('no key of ours');
    bus.kill();
    await once(bus, 'exit');
    expect(store.status()).toBe('unavailable');
    expect(() => store.open(sealed)).toThrow();
  },
);

test('a development key is a file for its owner alone, and weak once others can read it', async () => {
  const file = join(await temporaryFolder(), 'profile', 'development.key');
  expectSeals(developmentKeyStore(file), developmentKeyStore(file));
  expect(statSync(file).mode & 0o777).toBe(0o600);
  chmodSync(file, 0o644);
  expect(developmentKeyStore(file).status()).toBe('weak');
});

test('a full disk leaves no half key behind, and half a key is none', async () => {
  const file = join(await temporaryFolder(), 'profile', 'development.key');
  const store = developmentKeyStore(file);
  disk.isFull = true;
  expect(store.status()).toBe('unavailable');
  expect(() => store.seal(SECRET)).toThrow('full');
  expect(readdirSync(dirname(file))).toEqual([]);
  disk.isFull = false;
  expectSeals(store, developmentKeyStore(file));

  writeFileSync(file, 'half');
  expect(store.status()).toBe('unavailable');
});
