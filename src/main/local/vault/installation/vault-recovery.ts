import { serialQueue } from '../../../../shared/queues.ts';
import { sameSecret, wipe } from '../../../../shared/secret-bytes.ts';
import {
  type AcknowledgedIds,
  acknowledgementToJson,
  readAcknowledgedIds,
  readRecoveryRecordFile,
  recoveryRecordToJson,
  recoveryStatusOf,
  usableRecord,
} from '../recovery/recovery-files.ts';
import { generateRecoveryKey } from '../recovery/recovery-key.ts';
import {
  createRecoveryRecord,
  encodeRecoveryRecord,
  openWithRecoveryKey,
  type RecoveryRecord,
  recoveryRecordId,
} from '../recovery/recovery-record.ts';
import { LocalShellError } from '../shell-error.ts';
import type { Installation } from './installation-key.ts';
import { jsonFile } from './vault-files.ts';
import type { VaultOpening } from './vault-opening.ts';

/** The recovery key of an open installation: its record, whether it is confirmed, and new ones. */
export type VaultRecovery = Awaited<ReturnType<typeof vaultRecovery>>;

/** `recoveryKey`: the text that the person writes down. */
export type NewRecoveryKey = ReturnType<typeof tell>;

export async function vaultRecovery(
  { files, now, note }: VaultOpening,
  { installationId, keyId, key, origin }: Installation,
) {
  const owner = { installationId, keyId };
  const queue = serialQueue();
  let reading = readRecoveryRecordFile(await files.read('recoveryRecord'));
  let acknowledged = readAcknowledgedIds(await files.read('recoveryAcknowledged'));
  let pending: UntoldKey | null = null;
  /** Its key is shown, and counts only once the person has confirmed it. */
  let successor: KnownRecord | null = null;
  let closed = false;

  const status = () => recoveryStatusOf(reading, acknowledged, owner);

  async function writeRecord(known: KnownRecord, { noReplace = false } = {}) {
    const content = jsonFile(recoveryRecordToJson(known.record));
    await files.write('recoveryRecord', content, { noReplace });
    reading = { state: 'ok', ...known };
  }

  async function acknowledge(ids: AcknowledgedIds) {
    await files.write('recoveryAcknowledged', jsonFile(acknowledgementToJson(ids, now())));
    acknowledged = ids;
  }

  async function makeKey(keep: (made: KnownRecord) => Promise<void>): Promise<UntoldKey> {
    const { material, text } = generateRecoveryKey();
    try {
      const record = createRecoveryRecord({
        installationKey: key,
        recoveryMaterial: material,
        installationId,
        createdAt: now(),
      });
      const recordId = recoveryRecordId(record);
      await keep({ record, recordId });
      return { text, recordId };
    } catch (error) {
      wipe(text);
      throw error;
    } finally {
      wipe(material);
    }
  }

  function dropPending() {
    wipe(pending?.text);
    pending = null;
  }

  function requireOpen() {
    if (closed) throw new LocalShellError('LOCAL_INSTALLATION_CLOSED');
  }

  function requireUsable() {
    requireOpen();
    const current = usableRecord(reading, owner);
    if (current === null) throw new LocalShellError('LOCAL_RECOVERY_NONE');
    return current;
  }

  /** For the person; those that wait run one at a time. */
  const keys = Object.freeze({
    /** The recovery key that the opening made, once; null afterwards or when it made none. */
    takeNewRecoveryKey() {
      const told = pending && tell(pending);
      pending = null;
      return told;
    },

    status,

    /** Makes a new recovery key; once it is confirmed, every earlier one is useless. */
    createRecoveryKey: () =>
      queue.run(async () => {
        requireOpen();
        if (reading.state === 'unsupported') {
          throw new LocalShellError('LOCAL_RECOVERY_RECORD_UNSUPPORTED');
        }
        // The person may hold the key of the one there is, and the program may end before they
        // have written this one down.
        const made = await makeKey(async record => {
          if (!usableRecord(reading, owner)) return writeRecord(record);
          // Beforehand, so that it takes its place and is confirmed in one write: an end between two
          // would ask the person to write down one more.
          const { recovery, recordId } = status();
          const earlier = recovery === 'confirmed' && recordId ? [recordId] : [];
          await acknowledge([record.recordId, ...earlier]).catch(() => {});
          successor = record;
        });
        dropPending();
        return tell(made);
      }),

    /** Rejects with a `LocalShellError` unless the typed key opens this installation. */
    checkRecoveryKey: (typed: unknown) =>
      queue.run(() => {
        const opened = openWithRecoveryKey(requireUsable().record, typed);
        const own = sameSecret(opened, key);
        wipe(opened);
        if (!own) throw new LocalShellError('LOCAL_RECOVERY_KEY_WRONG');
      }),

    /** The person has confirmed the recovery key of this record. */
    acknowledgeRecoveryKey: (recordId: unknown) =>
      queue.run(async () => {
        requireOpen();
        const newest = successor ?? requireUsable();
        if (typeof recordId !== 'string' || !sameSecret(recordId, newest.recordId)) {
          throw new LocalShellError('LOCAL_RECOVERY_KEY_SUPERSEDED');
        }
        if (successor) await writeRecord(successor);
        successor = null;
        if (status().recovery !== 'confirmed') await acknowledge([newest.recordId]);
      }),

    /** The person stays with the confirmed key, and not with the one that was to follow it. */
    keepRecoveryKey: () =>
      queue.run(async () => {
        successor = null;
        await acknowledge([requireUsable().recordId]);
      }),

    /** What a workspace backup carries so that the recovery key opens it anywhere. */
    recoveryRecordBytes() {
      const current = usableRecord(reading, owner);
      return current && encodeRecoveryRecord(current.record);
    },
  });

  return Object.freeze({
    /** Makes a recovery key unless the person has confirmed the one there is. */
    async renew() {
      const before = status().recovery;
      // A later version's record is still good there: only an update may touch it.
      if (before === 'confirmed' || reading.state === 'unsupported') return;
      const noReplace = origin === 'created';
      pending = await makeKey(record => writeRecord(record, { noReplace }));
      if (before === 'none') note({ kind: 'recovery-key-created' });
      else {
        const reason = before === 'unconfirmed' ? 'never-shown' : 'unusable';
        note({ kind: 'recovery-key-replaced', reason });
      }
    },

    close() {
      closed = true;
      dropPending();
    },

    keys,
  });
}

interface KnownRecord {
  readonly record: RecoveryRecord;
  readonly recordId: string;
}

interface UntoldKey {
  readonly text: Buffer;
  readonly recordId: string;
}

/** The only lasting copy of the text is the one that goes to the windows. */
function tell({ text, recordId }: UntoldKey) {
  const recoveryKey = text.toString('latin1');
  wipe(text);
  return Object.freeze({ recoveryKey, recordId });
}
