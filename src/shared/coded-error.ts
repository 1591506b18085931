/**
 * Makes an error class whose message follows from its code alone, so that no value from outside
 * can reach a log or a window through an error's text.
 */
export function codedError<const Messages extends Readonly<Record<string, string>>>(
  name: string,
  messages: Messages,
) {
  return class CodedError extends Error {
    readonly code: keyof Messages & string;

    constructor(code: keyof Messages & string) {
      super(messages[code]);
      this.name = name;
      this.code = code;
    }
  };
}

/** The word by which a log line names an error: never its message, which may hold outside values. */
export function errorName(error: unknown): string {
  return error instanceof Error && /^[A-Za-z]{1,40}$/.test(error.name) ? error.name : 'error';
}

/** The error's own code (`ENOSPC`, `LOCAL_KEY_MISSING`), else the fallback. */
export function codeOf<Fallback extends string | null>(
  error: unknown,
  fallback: Fallback,
): string | Fallback {
  if (typeof error !== 'object' || error === null || !('code' in error)) return fallback;
  return typeof error.code === 'string' ? error.code : fallback;
}

export type Refusal<Code extends string = string> = {
  readonly ok: false;
  readonly code: Code;
  readonly retryAfterSeconds?: number;
};

/** What crosses a subsystem's border in place of an exception. */
export type Outcome<Members extends object = object, Code extends string = string> =
  Readonly<{ ok: true } & Members> | Refusal<Code>;

export function refused<Code extends string>(
  code: Code,
  retryAfterSeconds?: number,
): Refusal<Code> {
  return Object.freeze(
    retryAfterSeconds === undefined ? { ok: false, code } : { ok: false, code, retryAfterSeconds },
  );
}

/** With fixed words for the log: whoever was refused learns the code alone. */
export type ReasonedRefusal<Code extends string = string> = Refusal<Code> & {
  readonly reason: string;
};

export function refusedBecause<Code extends string>(
  code: Code,
  reason: string,
  retryAfterSeconds?: number | null,
): ReasonedRefusal<Code> {
  return Object.freeze({ ...refused(code, retryAfterSeconds ?? undefined), reason });
}
