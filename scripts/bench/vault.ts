/*
 * Sets up a vault with a PIN in the temporary folder, then prints the median times for opening it
 * and for verifying that PIN. The first opening isn't timed; it yields the installation id,
 * without which the PIN store can't be made.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openInstallationVault } from '../../src/main/local/vault/installation/open-vault.ts';
import { localPinStore } from '../../src/main/local/vault/unlock/pin-store.ts';
import { memoryKeyStore } from '../../test/support/memory-key-store.ts';
import { medianMs } from '../measure.ts';

const PIN = '493120';
const directory = join(tmpdir(), 'vault');
const keyStore = memoryKeyStore();
const open = () =>
  openInstallationVault({ directory, keyStore, workspaceExists: async () => false });
const { installationId } = await open();
const pins = localPinStore({ directory: join(directory, 'unlock'), keyStore, installationId });
await pins.setPin(PIN);

console.log(`open the vault: ${(await medianMs(21, open)).toFixed(1)} ms`);
console.log(`check a PIN: ${(await medianMs(5, () => pins.verify(PIN))).toFixed(0)} ms`);
