import { once } from 'node:events';
import { chmodSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  developmentKeyStore,
  type KeyStore,
  systemKeyStore,
} from '../../src/platform/key-store.ts';
import { lacks, signIn } from '../support/key-ring.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

const SECRET = 'installation key: מפתח';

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
