/*
 * Gives each refusal a fixed code and a sentence that a person can read. The message table is the
 * single source: the error class is built from it and the type of valid codes is taken from its
 * keys. Code elsewhere throws the class with a code alone, as the recovery record does for a
 * damaged record or a wrong key, and callers tell refusals apart by that code through the guard at
 * the end, not by the wording.
 */
import { codedError } from '../../../shared/coded-error.ts';

/**
 * The sentences make promises that the throwing code has to keep. Where one says that nothing was
 * changed, the code may be thrown only while that still holds, so a new throw placed after a write
 * needs another code or another sentence. Codes that look alike ask different things of the
 * reader: a malformed recovery key has the wrong shape, a mistyped one has a wrong character, and
 * a wrong one is typed correctly but does not open this workspace.
 */
const LOCAL_SHELL_MESSAGES = Object.freeze({
  LOCAL_KEYSTORE_UNAVAILABLE:
    "This computer's protected key store is not available, so Vimra Local cannot open your workspace safely. Nothing was changed. Sign in to the computer normally and try again.",
  LOCAL_KEYSTORE_WEAK:
    'This computer offers only an unprotected key store, so Vimra Local will not keep its keys here. Nothing was changed.',
  LOCAL_KEYSTORE_FAILED_SELF_CHECK:
    "This computer's key store did not protect a test value correctly, so Vimra Local will not use it. Nothing was changed.",
  LOCAL_KEY_DAMAGED:
    'The file that holds your workspace key is damaged. Vimra Local did not replace it, because a new key could never open your existing workspace.',
  LOCAL_KEY_UNOPENABLE:
    "This computer's key store refused to open your workspace key. This happens when the files were copied from another computer or another user account, or when the key store was reset. Vimra Local did not replace the key.",
  LOCAL_KEY_MISSING:
    'Your workspace exists but the key that opens it is missing. Vimra Local did not create a new key, because a new key could never open your existing workspace.',
  LOCAL_KEY_MISMATCH:
    'The workspace key on this computer is not the key this installation was created with. Vimra Local did not use or replace it.',
  LOCAL_ADDRESS_TOO_LATE:
    'The local address must be set before the application finishes starting. This is a fault in the application, not on your computer.',
  LOCAL_ADDRESS_CONFLICT:
    'Another setting already claims the local address of Vimra Local. The application will not start the local product while two settings disagree.',
  LOCAL_FRONT_NOT_LOOPBACK:
    "The local front could not be limited to this computer's own loopback address, so it was closed.",
  LOCAL_SESSION_NOT_DEDICATED:
    'The local product must run in its own private browsing session. This is a fault in the application.',
  LOCAL_SESSION_ALREADY_APPLIED:
    'The local address may be trusted in exactly one browsing session, and one already has it. This is a fault in the application.',
  LOCAL_PROXY_INTERCEPTS_ADDRESS:
    "This computer's proxy settings would send the local address of Vimra Local to a proxy server. The local product was not opened.",
  LOCAL_SECOND_COPY:
    'Another copy of Vimra Local is already running for this profile. This copy did not start the local product.',
  LOCAL_SECRET_IN_LAUNCH:
    'A local process was about to be started with a secret in its command line or environment. It was not started. This is a fault in the application.',
  LOCAL_SUPERVISOR_STOPPED: 'The local product is stopping or has stopped.',
  LOCAL_INSTALLATION_CLOSED:
    'The workspace key is no longer open in this application. Open the workspace again first.',
  LOCAL_RECOVERY_KEY_MALFORMED:
    'This is not a recovery key. A recovery key has 32 English letters and digits, usually written in 8 groups of 4.',
  LOCAL_RECOVERY_KEY_MISTYPED:
    'This recovery key has a typing mistake: at least one character is wrong. Check it against the copy you saved.',
  LOCAL_RECOVERY_KEY_WRONG:
    'This recovery key is typed correctly but does not open this workspace. It may belong to another workspace, or it may be an older key that was replaced by a newer one.',
  LOCAL_RECOVERY_KEY_SUPERSEDED:
    'A newer recovery key was made after this one. Only the newest recovery key can be confirmed.',
  LOCAL_RECOVERY_RECORD_DAMAGED:
    'The recovery information of this workspace is damaged, so a recovery key cannot be checked against it. Nothing was changed.',
  LOCAL_RECOVERY_RECORD_FOREIGN:
    'This recovery information belongs to another installation of Vimra Local, not to the workspace on this computer. Nothing was changed.',
  LOCAL_RECOVERY_RECORD_UNSUPPORTED:
    'This recovery information was made by a newer version of Vimra Local. Update the application and try again. Nothing was changed.',
  LOCAL_RECOVERY_NONE:
    'No recovery key was made for this workspace, so it cannot be opened with one.',
  LOCAL_RECOVERY_NOT_NEEDED:
    'The workspace key on this computer opens normally, so there is nothing to recover. Nothing was changed.',
  LOCAL_RECOVERY_ADOPTION_REFUSED:
    'This computer already has a Vimra Local workspace or its key, so another workspace cannot be restored over it. Nothing was changed.',
});

/**
 * Follows the table by itself: adding an entry adds a code, and removing or renaming one makes the
 * compiler point at typed uses of the old name.
 */
export type LocalShellCode = keyof typeof LOCAL_SHELL_MESSAGES;

/** Every refusal of the vault, the front, the page session and the supervisor. */
export class LocalShellError extends codedError('LocalShellError', LOCAL_SHELL_MESSAGES) {}

/**
 * Without a code, accepts any error of this class; with one, only that refusal. False for a given
 * code therefore does not mean that the error is of another class: a wrong-key refusal tested
 * against the damaged-record code gives false too.
 */
export function isLocalShellError(error: unknown, code?: LocalShellCode): error is LocalShellError {
  // The class is tested first, so code is read only from an error known to have it. A plain Error,
  // such as the one for a record field of the wrong length, gives false.
  return error instanceof LocalShellError && (code === undefined || error.code === code);
}
