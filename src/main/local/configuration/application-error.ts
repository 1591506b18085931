/*
 * Defines the error with which the configuration code refuses to go on. The message table fixes
 * the permitted codes, so a new code needs its text here before it compiles.
 */
import { codedError } from '../../../shared/coded-error.ts';

const LOCAL_APPLICATION_MESSAGES = Object.freeze({
  LOCAL_APP_CONFIG_INVALID:
    'The configuration of this copy of Kelvora is missing a part or has a part in the wrong form.',
  LOCAL_APP_DEV_CONFIG_REFUSED:
    'A development configuration was given to a build that is not a development build, or to a packaged application. It was refused.',
  LOCAL_APP_ACCOUNT_SERVICE_UNSET:
    'This copy of Kelvora was built without the address of the Vimra account service.',
  LOCAL_APP_PART_MISSING: 'A part of this copy of Kelvora is missing from the disk.',
  LOCAL_APP_START_FAILED: 'The start of Kelvora failed for a reason it did not expect.',
});

type LocalApplicationCode = keyof typeof LOCAL_APPLICATION_MESSAGES;

/** A configuration that cannot be used, or a part that is not there. */
export class LocalApplicationError extends codedError(
  'LocalApplicationError',
  LOCAL_APPLICATION_MESSAGES,
) {
  /** Names the refusing setting or part, never its value. */
  readonly detail: string | null;

  /**
   * The message depends on the code alone; what was refused goes in `detail`, such as
   * `profile.logs` for a bad log path.
   */
  constructor(code: LocalApplicationCode, detail: string | null = null) {
    super(code);
    this.detail = detail;
  }
}

export function isLocalApplicationError(
  error: unknown,
  code?: LocalApplicationCode,
): error is LocalApplicationError {
  // Without `code` every error of this class matches; with it, only that one code does.
  return error instanceof LocalApplicationError && (code === undefined || error.code === code);
}
