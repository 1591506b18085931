/*
 * Opens a vault, confirms its recovery key and sets a PIN, then replaces the recovery key and a
 * file in an endless loop. Each line after the first is written once the step it names has been
 * awaited, so a reader can hold the program to what it told.
 */
import { writeSync } from 'node:fs';
import { join } from 'node:path';
import { openInstallationVault } from '../../../../src/main/local/vault/installation/open-vault.ts';
import { localPinStore } from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { writeFileAtomic } from '../../../../src/shared/atomic-file.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';

/** Sets a computer up as the application does, tells each thing as it is done, and never ends. */
const [directory = '', key = '', pin = ''] = process.argv.slice(2);
/**
 * Comes from outside, so that a later run can open what an earlier one sealed.
 */
const keyStore = memoryKeyStore(Buffer.from(key, 'hex'));

tell('started');
const vault = await openInstallationVault({
  directory,
  keyStore,
  workspaceExists: async () => false,
});
const made = vault.takeNewRecoveryKey();
if (made !== null) tell('recoveryKey', made.recoveryKey);
await vault.acknowledgeRecoveryKey(vault.status().recordId);
tell('acknowledged', 'yes');

const pins = localPinStore({
  directory: join(directory, 'unlock'),
  keyStore,
  installationId: vault.installationId,
  derive: async (secret, salt) => Buffer.concat([secret, salt], 32),
});
await pins.setPin(pin);
tell('pin', pin);

// Stays within 0 to 9, so the file is one digit repeated 200,000 times and a mixed one betrays a
// torn write.
for (let round = 0; ; round = (round + 1) % 10) {
  const { recoveryKey, recordId } = await vault.createRecoveryKey();
  tell('newKey', recoveryKey);
  await vault.acknowledgeRecoveryKey(recordId);
  tell('recoveryKey', recoveryKey);
  await writeFileAtomic(join(directory, 'file'), String(round).repeat(200_000));
  tell('file', 'written');
}

/** At once: what was told must hold, however soon the end comes. */
function tell(name: string, value = '') {
  writeSync(1, `${name} ${value}\n`);
}
