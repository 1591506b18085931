import { RadioFailure, type RadioFailureCode } from '../radio-failure.ts';

/** Whose failure it is: the computer's own network, or the directory of a computer that is online. */
export type DirectoryFailureReason = 'network' | 'directory-unavailable';

export class RadioDirectoryFailure extends RadioFailure {
  /** What a page is told. */
  readonly reason: DirectoryFailureReason;

  constructor(reason: DirectoryFailureReason, code: RadioFailureCode, detail: string) {
    super(code, detail);
    this.name = 'RadioDirectoryFailure';
    this.reason = reason;
  }
}
