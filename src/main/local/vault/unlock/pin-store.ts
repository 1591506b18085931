import { randomBytes } from 'node:crypto';
import { uptime as osUptime } from 'node:os';
import { type Refusal, refused } from '../../../../shared/coded-error.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import {
  isUuid,
  nullable,
  oneOf,
  parseJson,
  type Read,
  readMembers,
  readRecord,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { requireProtectedKeyStore } from '../key-store.ts';
import { type SealedFolderOptions, sealedFolder } from '../sealed-folder.ts';
import { isLocalShellError } from '../shell-error.ts';
import {
  type Attempts,
  attemptsAfter,
  attemptsNow,
  readAttempts,
  secondsToWait,
} from './attempts.ts';
import {
  type Derive,
  hasCurrentCost,
  matchesPin,
  PIN_KDF,
  type PinRecord,
  pinRecordBytes,
  readPinRecord,
  SALT_BYTES,
  scryptDerive,
} from './pin-record.ts';
import { checkPinRules, hashedForms } from './pin-rules.ts';
import { isFreshProof, recoveryProofBytes } from './recovery-proof.ts';

/** Why a PIN could not be checked or kept at all. */
type PinFailureCode =
  'LOCAL_PIN_BUSY' | 'LOCAL_PIN_KEYSTORE_UNAVAILABLE' | 'LOCAL_PIN_STORAGE_FAILED';

export type LocalPinStore = ReturnType<typeof localPinStore>;

/** The bound account, by the masked address that its person knows. */
export type ShownAccount = Read<typeof SHOWN_ACCOUNT>;

/** A PIN set under another key of the same installation opens nothing. */
export interface PinStoreOptions
  extends Omit<SealedFolderOptions<never>, 'format' | 'files' | 'now'> {
  readonly now?: (() => number) | undefined;
  /** Seconds since the computer's start. */
  readonly uptime?: (() => number) | undefined;
  readonly derive?: Derive | undefined;
}

/** Keeps the PIN's hash, the attempt counter with its waits and the account-standing mark. */
export function localPinStore({
  now = Date.now,
  uptime = osUptime,
  derive = scryptDerive,
  ...place
}: PinStoreOptions) {
  const files = sealedFolder({
    ...place,
    now,
    format: 'kelvora-unlock-sealed',
    files: UNLOCK_FILES,
  });
  const clocks = () => ({ atMs: now(), uptimeMs: Math.floor(uptime() * 1000) });
  let busy = false;

  /** One check or setting at a time; whatever it throws becomes a code. */
  async function alone<Answer>(
    work: () => Promise<Answer>,
  ): Promise<Answer | Refusal<PinFailureCode>> {
    if (busy) return refused('LOCAL_PIN_BUSY');
    busy = true;
    try {
      return await work();
    } catch (error) {
      return refused(failureCodeOf(error));
    } finally {
      busy = false;
    }
  }

  async function readPin(): Promise<PinRecord | 'absent' | 'unreadable'> {
    const reading = await files.read('unlock-pin');
    if (!reading.ok) return reading.failure === 'absent' ? 'absent' : 'unreadable';
    const record = readPinRecord(reading.value);
    wipe(reading.value);
    return record ?? 'unreadable';
  }

  async function readCounter(): Promise<Attempts | null> {
    const reading = await files.read('unlock-attempts');
    return reading.ok ? readAttempts(reading.value) : null;
  }

  function writeCounter(attempts: Attempts): Promise<void> {
    return files.write('unlock-attempts', Buffer.from(JSON.stringify(attempts)));
  }

  async function writePin(normalized: string): Promise<void> {
    const pin = Buffer.from(normalized);
    const salt = randomBytes(SALT_BYTES);
    let hash: Buffer | null = null;
    let bytes: Buffer | null = null;
    try {
      hash = await derive(pin, salt, PIN_KDF);
      bytes = pinRecordBytes({ cost: PIN_KDF, salt, hash }, now());
      await files.write('unlock-pin', bytes, { markers: [pin, hash] });
    } finally {
      wipe(pin, hash, bytes);
    }
  }

  return Object.freeze({
    /** Throws a `LocalShellError` while the key store is not available. */
    async state() {
      requireProtectedKeyStore(place.keyStore);
      const pin = await readPin();
      if (typeof pin !== 'string') return 'set';
      return pin === 'absent' ? 'none' : 'unreadable';
    },

    /** Whole seconds until the next attempt is tested; counts nothing. */
    async waitSeconds() {
      const stored = await readCounter();
      const at = now();
      return secondsToWait(attemptsNow(stored, at), at);
    },

    /** Counts the attempt before it tests it. */
    verify: (typed: unknown) =>
      alone(async () => {
        const pin = await readPin();
        if (pin === 'absent') return refused('LOCAL_PIN_NOT_SET');
        if (pin === 'unreadable') return refused('LOCAL_PIN_UNREADABLE');
        const stored = await readCounter();
        const at = now();
        const attempts = attemptsNow(stored, at);
        if (attempts !== stored) await writeCounter(attempts);
        const wait = secondsToWait(attempts, at);
        if (wait > 0) return refused('LOCAL_PIN_WAIT', wait);

        // Before the slow hash: killing the program during it gives no free attempt.
        const counted = attemptsAfter(attempts.failures + 1, at);
        await writeCounter(counted);
        const forms = hashedForms(typed);
        const matched = await matchingForm(pin, forms, derive);
        if (matched === undefined) {
          return refused('LOCAL_PIN_WRONG', secondsToWait(counted, at));
        }
        await writeCounter(attemptsAfter(0, now()));
        // An older record opens as well as ever, so a failure to renew it changes nothing.
        const [form = matched] = forms;
        if (form !== matched || !hasCurrentCost(pin)) await writePin(form).catch(() => {});
        return { ok: true } as const;
      }),

    /** Whether the PIN may be replaced is the caller's decision. */
    async setPin(typed: unknown) {
      const rules = checkPinRules(typed);
      if (!rules.ok) return rules;
      return alone(async () => {
        // A crash in between must neither clear the counter of an earlier PIN nor leave a first
        // one without a counter, which would begin with a long wait.
        if ((await readPin()) === 'absent') await writeCounter(attemptsAfter(0, now()));
        await writePin(rules.normalized);
        // The new PIN holds now: an earlier one's counter may make it wait, but not undo it.
        await writeCounter(attemptsAfter(0, now())).catch(() => {});
        return { ok: true } as const;
      });
    },

    /** The first moment at which the bound account was found suspended, in milliseconds. */
    async accountStanding() {
      requireProtectedKeyStore(place.keyStore);
      const reading = await files.read('account-standing');
      const mark = reading.ok ? readMembers(parseJson(reading.value), STANDING) : null;
      return mark?.suspendedSeenAtMs ?? null;
    },

    async recordAccountStanding(suspendedSeenAtMs: number | null) {
      if (suspendedSeenAtMs !== null && !isPastTime(suspendedSeenAtMs)) {
        throw new RangeError(
          'the time a suspension was seen must be a positive whole number of milliseconds',
        );
      }
      const mark = Buffer.from(JSON.stringify({ v: 1, suspendedSeenAtMs }));
      await files.write('account-standing', mark);
    },

    /** The account that was deleted while this computer was signed in to it. */
    async deletedAccount() {
      const reading = await files.read('deleted-account');
      return reading.ok ? reading.value.toString() : null;
    },

    recordDeletedAccount: (accountId: string) =>
      files.write('deleted-account', Buffer.from(accountId)),

    async shownAccount() {
      const reading = await files.read('shown-account');
      return reading.ok ? readRecord(parseJson(reading.value), SHOWN_ACCOUNT) : null;
    },

    recordShownAccount: ({ accountId, maskedEmail }: ShownAccount) =>
      files.write('shown-account', Buffer.from(JSON.stringify({ accountId, maskedEmail }))),

    /** Remembers for the next start that the recovery key was typed just now; never the key. */
    keepRecoveryProof: () => files.write('recovery-proof', recoveryProofBytes(clocks())),

    /** Whether it was typed in the last minutes; good once. */
    async takeRecoveryProof() {
      try {
        const reading = await files.read('recovery-proof');
        if (!reading.ok && reading.failure === 'absent') return false;
        // First, so that nothing that ends the program now leaves it for a second use.
        await files.remove('recovery-proof');
        return reading.ok && isFreshProof(reading.value, clocks());
      } catch {
        return false;
      }
    },
  });
}

export const UNLOCK_FILES = Object.freeze({
  'unlock-pin': 'pin.sealed',
  'unlock-attempts': 'attempts.sealed',
  'account-standing': 'account-standing.sealed',
  'deleted-account': 'deleted-account.sealed',
  'shown-account': 'shown-account.sealed',
  'recovery-proof': 'recovery-proof.sealed',
});

const isPastTime = whole(1);
const STANDING = { v: oneOf([1]), suspendedSeenAtMs: isPastTime };
export const SHOWN_ACCOUNT = { accountId: isUuid, maskedEmail: nullable(text(400)) };

async function matchingForm(pin: PinRecord, forms: readonly string[], derive: Derive) {
  for (const form of forms) if (await matchesPin(pin, form, derive)) return form;
  return undefined;
}

function failureCodeOf(error: unknown): PinFailureCode {
  const keyStoreRefused = isLocalShellError(error) && error.code.startsWith('LOCAL_KEYSTORE_');
  return keyStoreRefused ? 'LOCAL_PIN_KEYSTORE_UNAVAILABLE' : 'LOCAL_PIN_STORAGE_FAILED';
}
