/** A local program's refusal. A code that begins with LOCAL_ is told to the main side. */
export class ProgramError extends Error {
  override readonly name = 'ProgramError';
  readonly code: string;

  constructor(code: string) {
    super(code);
    this.code = code;
  }
}
