/*
 * Gives the update code one error class whose codes come from a fixed table. The table's keys form
 * the type of permitted codes, so throwing sites are checked when compiled. An optional detail is
 * kept as a field and also added to the message, and a guard lets catching code narrow an unknown
 * error to this class.
 */
import { codedError } from '../../../shared/coded-error.ts';

/**
 * A new code needs only an entry here; the type below follows. The product and channel codes also
 * serve the freshness statement, which is why the detail matters when reading a log. The values
 * are plain strings, so the shallow freeze covers the whole table.
 */
const LOCAL_UPDATE_CODES = Object.freeze({
  LOCAL_UPDATE_KEYS_MISSING: 'This build carries no update key: it never trusts a feed.',
  LOCAL_UPDATE_KEYS_INVALID:
    'An update key pinned in this build is not a P-256 public key with its own id.',
  LOCAL_UPDATE_ENVELOPE_TOO_LARGE: 'The update feed answered more bytes than a manifest may have.',
  LOCAL_UPDATE_ENVELOPE_INVALID:
    'The update feed answered something that is not a signed manifest.',
  LOCAL_UPDATE_SIGNATURE_INVALID:
    'No signature of the manifest was made by a key this build trusts.',
  LOCAL_UPDATE_MANIFEST_INVALID: 'The signed manifest is not in the expected form.',
  LOCAL_UPDATE_WRONG_PRODUCT: 'The signed manifest is for another product.',
  LOCAL_UPDATE_WRONG_CHANNEL: 'The signed manifest is for another channel.',
  LOCAL_UPDATE_MANIFEST_EXPIRED:
    "The signed manifest has expired (or this computer's clock is ahead).",
  LOCAL_UPDATE_MANIFEST_NOT_YET_VALID:
    "The signed manifest is dated in the future (or this computer's clock is behind).",
  LOCAL_UPDATE_MANIFEST_ROLLED_BACK: 'The feed answered an older manifest than one already seen.',
  LOCAL_UPDATE_MANIFEST_CONFLICT:
    'The feed answered a different manifest issued at the same moment as one already seen.',
  LOCAL_UPDATE_VERSION_INVALID: 'A version is not in the form this application compares.',
  LOCAL_UPDATE_ADDRESS_REFUSED: 'An update address is not on the feed this build trusts.',
  LOCAL_UPDATE_FILE_TOO_LARGE: 'The update file is larger than the signed manifest says.',
  LOCAL_UPDATE_FILE_SIZE_MISMATCH:
    'The update file does not have the size the signed manifest says.',
  LOCAL_UPDATE_FILE_DIGEST_MISMATCH: 'The update file is not the one the signed manifest names.',
  LOCAL_UPDATE_DOWNLOAD_FAILED: 'The update file could not be downloaded.',
  LOCAL_UPDATE_DOWNLOAD_STALLED: 'The update file stopped arriving.',
  LOCAL_UPDATE_STATE_INVALID: 'The update state on this computer is not in the expected form.',
  LOCAL_UPDATE_TIMESTAMP_INVALID: "The feed's freshness statement is not in the expected form.",
  LOCAL_UPDATE_TIMESTAMP_EXPIRED:
    "The feed's freshness statement has expired (or this computer's clock is ahead).",
  LOCAL_UPDATE_TIMESTAMP_ROLLED_BACK:
    'The feed answered an older freshness statement than one already seen.',
  LOCAL_UPDATE_TIMESTAMP_MISMATCH:
    'The manifest is not the one the freshness statement names (the feed is being updated; try later).',
  LOCAL_UPDATE_SIGNATURE_NOT_VALID: "The update file's code signature is not valid.",
  LOCAL_UPDATE_SIGNER_SUBJECT: 'The update file is not signed by the publisher this build trusts.',
  LOCAL_UPDATE_SIGNER_THUMBPRINT:
    'The update file is signed with a certificate the signed manifest does not name.',
  LOCAL_UPDATE_SIGNER_NOT_TIMESTAMPED: "The update file's signature carries no time stamp.",
  LOCAL_UPDATE_SIGNATURE_UNCHECKABLE: "The update file's code signature could not be checked.",
  LOCAL_UPDATE_INSTALL_NOT_NOW: 'The update is not installed at this stop.',
  LOCAL_UPDATE_BUILD_INVALID:
    'The update values baked into this build are not usable: it never updates itself.',
});

export type LocalUpdateCode = keyof typeof LOCAL_UPDATE_CODES;

/**
 * Why the program didn't trust or take an update. The detail is a word of our own for the step or
 * member that failed, never text from the feed, a file or the build.
 */
export class LocalUpdateError extends codedError('LocalUpdateError', LOCAL_UPDATE_CODES) {
  /**
   * Null where the code says enough, as when the signer's subject does not match.
   */
  readonly detail: string | null;

  constructor(code: LocalUpdateCode, detail: string | null = null) {
    // Must come first: `this` does not exist before it, and the last line of the constructor
    // extends the message set by then.
    super(code);
    this.detail = detail;
    // With the detail `run` the message gains ` (run)` at its end. Null and an empty text leave
    // the message as it was.
    if (detail) this.message += ` (${detail})`;
  }
}

/**
 * Goes by class, not by the shape of the object. An error that was copied by structured clone or
 * rebuilt from JSON has lost its class and answers false.
 */
export function isLocalUpdateError(error: unknown): error is LocalUpdateError {
  return error instanceof LocalUpdateError;
}
