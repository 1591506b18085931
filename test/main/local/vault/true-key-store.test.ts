/*
 * Opens a vault and a PIN store with the real key store of the system, then shows that another
 * name or a dead bus locks them out without changing a stored file.
 */
import { once } from 'node:events';
import { expect, it } from 'vitest';
import { localPinStore } from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { systemKeyStore } from '../../../../src/platform/key-store.ts';
import { lacks, signIn } from '../../../support/key-ring.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { computer } from './computer.ts';

it.skipIf(lacks.length > 0)("opens with the system's own key store, and only with it", async () => {
  const bus = await signIn(await temporaryFolder());
  const { open, content } = await computer();
  const keyStore = systemKeyStore('Vault test');
  const { installationKey, installationId } = await open({ keyStore });
  // A new store object under the same name must do, as after a restart.
  const again = await open({ keyStore: systemKeyStore('Vault test') });
  expect(again.installationKey).toEqual(installationKey);

  const pins = localPinStore({
    directory: await temporaryFolder(),
    keyStore,
    installationId,
    // Quick and repeatable: secret and salt joined, then cut or filled with zeros to 32 bytes.
    derive: async (secret, salt) => Buffer.concat([secret, salt], 32),
  });
  expect(await pins.setPin('493120')).toEqual({ ok: true });
  expect(await pins.verify('493120')).toEqual({ ok: true });

  const before = await content();
  const elsewhere = open({ keyStore: systemKeyStore('Another program') });
  await expect(elsewhere).rejects.toMatchObject({ code: 'LOCAL_KEY_UNOPENABLE' });
  bus.kill();
  // Until the bus has really exited, the key store could still answer.
  await once(bus, 'exit');
  await expect(open({ keyStore })).rejects.toMatchObject({ code: 'LOCAL_KEYSTORE_UNAVAILABLE' });
  expect(await content()).toEqual(before);
});
