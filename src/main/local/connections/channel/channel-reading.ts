import {
  type Fields,
  type Guard,
  isRecord,
  oneOf,
  readRecord,
  whole,
} from '../../../../shared/strict-read.ts';

/** What the backend program asks on one channel: each operation with its own members. */
export type AskOf<Members> = {
  readonly [Op in keyof Members]: Readonly<{ id: number; op: Op }> & Members[Op];
}[keyof Members];

/** An ask that is refused can be answered only where its id was read. */
export type AskReading<Ask> =
  { readonly ok: true; readonly ask: Ask } | { readonly ok: false; readonly id: number | null };

export interface ChannelRefusal<Code extends string> {
  readonly id: number;
  readonly ok: false;
  readonly code: Code;
  readonly retryAfterSeconds?: number;
}

/** An answer that grants what was asked, with its operation's own members. */
export type Granted<Members> = Readonly<{ id: number; ok: true }> & Members;

export const isRequestId = whole(1);

/** Reads the asks of one channel; each form takes an operation's own members and no others. */
export function askReader<Members extends object>(
  type: string,
  forms: { readonly [Op in keyof Members]: (own: Fields) => Members[Op] | null },
): (raw: unknown) => AskReading<AskOf<Members>> {
  const isOp = (op: unknown): op is keyof Members =>
    typeof op === 'string' && Object.hasOwn(forms, op);
  return raw => {
    if (!isRecord(raw) || raw.type !== type || !isRequestId(raw.id)) return UNREADABLE;
    const { type: _, id, op, ...own } = raw;
    const members = isOp(op) ? forms[op](own) : null;
    return members === null
      ? { ok: false, id: raw.id }
      : { ok: true, ask: Object.freeze({ id, op, ...members }) as AskOf<Members> };
  };
}

const UNREADABLE = Object.freeze({ ok: false, id: null });

/**
 * Reads the answers of one channel; null where anything in one breaks its form. The shell applies it
 * to its own answers too, so that none leaves that the backend program would not read.
 */
export function answerReader<
  Members extends object,
  Replies extends Readonly<Record<keyof Members, object>>,
  Code extends string,
>(
  type: string,
  forms: {
    readonly [Op in keyof Members]: (
      own: Fields,
      ask: AskOf<Pick<Members, Op>>,
      nowMs: number,
    ) => Replies[Op] | null;
  },
  readRefusal: (raw: Fields, id: number, op: keyof Members) => ChannelRefusal<Code> | null,
) {
  return <Op extends keyof Members>(
    ask: AskOf<Pick<Members, Op>>,
    raw: unknown,
    nowMs: number,
  ): Granted<Replies[Op]> | ChannelRefusal<Code> | null => {
    if (!isRecord(raw) || raw.type !== type || raw.id !== ask.id) return null;
    if (raw.ok === false) return readRefusal(raw, ask.id, ask.op);
    if (raw.ok !== true) return null;
    const { type: _, id: __, ok: ___, ...own } = raw;
    const members = forms[ask.op](own, ask, nowMs);
    return members && Object.freeze({ id: ask.id, ok: true, ...members });
  };
}

/** Only a provider that is unavailable may say when asking again makes sense. */
export function refusalReader<Code extends string>(
  type: string,
  unavailable: Code,
  mostSeconds: number,
) {
  const isWait = whole(1, mostSeconds);
  const isUnavailable = oneOf([unavailable]);
  const shared = { type: oneOf([type]), id: isRequestId, ok: oneOf([false]) };
  return Object.freeze({
    read(raw: unknown, id: number, isCode: Guard<Code>): ChannelRefusal<Code> | null {
      const read =
        readRecord(raw, { ...shared, code: isCode }) ??
        readRecord(raw, { ...shared, code: isUnavailable, retryAfterSeconds: isWait });
      if (read?.id !== id || !isCode(read.code)) return null;
      const { type: _, ...refusal } = read;
      return Object.freeze(refusal);
    },
    /** A wait that may not be told is left out without a word. */
    message(id: number, code: Code, retryAfterSeconds?: number) {
      const told = code === unavailable && isWait(retryAfterSeconds) ? { retryAfterSeconds } : {};
      return { type, id, ok: false, code, ...told };
    },
  });
}
