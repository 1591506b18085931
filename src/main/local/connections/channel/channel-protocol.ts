import {
  type Fields,
  type Guard,
  isRecord,
  oneOf,
  readRecord,
  whole,
} from '../../../../shared/strict-read.ts';
import {
  CODES_OF,
  type ConnectionCode,
  type ConnectionWord,
  type RefusalWord,
} from '../connection-codes.ts';

/** What the backend program and the shell say to each other on one channel, for both its ends. */
export interface ChannelProtocol<Asks extends object, Replies extends RepliesTo<Asks>> {
  readonly word: ConnectionWord;
  readonly askType: string;
  readonly answerType: string;
  readonly waits: Readonly<Record<keyof Asks, AskWaits>>;
  parseAsk(raw: unknown): AskReading<AskOf<Asks>>;
  /**
   * Null where anything in it breaks its form. The shell applies it to its own answers too, so that
   * none leaves that the backend program would not read.
   */
  readAnswer<Op extends keyof Asks>(
    ask: AskOf<Asks, Op>,
    raw: unknown,
    nowMs: number,
  ): Granted<Replies[Op]> | ChannelRefusal | null;
  /** A wait that may not be told is left out without a word. */
  refusalMessage(id: number, code: ConnectionCode, retryAfterSeconds?: number): object;
}

/** The members of each granted answer, beside `type`, `id` and `ok`. */
export type RepliesTo<Asks> = Readonly<Record<keyof Asks, object>>;

/** What the readers of each operation's messages answer. */
export type ReadBy<Readers> = {
  readonly [Op in keyof Readers]: Readers[Op] extends (...given: never) => infer Members
    ? NonNullable<Members>
    : never;
};

/** What the backend program asks: each operation with its own members. */
export type AskOf<Asks, Ops extends keyof Asks = keyof Asks> = {
  readonly [Op in Ops]: Readonly<{ id: number; op: Op }> & Asks[Op];
}[Ops];

interface AskWaits {
  /** Then the shell answers by itself. */
  readonly answeredMs: number;
  /** Then the backend program gives up: always later. */
  readonly givenUpMs: number;
}

/** An ask that is refused can be answered only where its id was read. */
export type AskReading<Ask> =
  { readonly ok: true; readonly ask: Ask } | { readonly ok: false; readonly id: number | null };

/** An answer that grants what was asked, with its operation's own members. */
export type Granted<Members> = Readonly<{ id: number; ok: true }> & Members;

interface ChannelRefusal {
  readonly id: number;
  readonly ok: false;
  readonly code: ConnectionCode;
  readonly retryAfterSeconds?: number;
}

/** The forms of a channel's messages; each takes an operation's own members and no others. */
interface ChannelForms<Asks extends object, Replies extends RepliesTo<Asks>>
  extends Pick<ChannelProtocol<Asks, Replies>, 'word' | 'waits'> {
  readonly asks: { readonly [Op in keyof Asks]: (own: Fields) => Asks[Op] | null };
  readonly replies: {
    readonly [Op in keyof Asks]: (
      own: Fields,
      ask: AskOf<Asks, Op>,
      nowMs: number,
    ) => Replies[Op] | null;
  };
  readonly refusals: (op: keyof Asks) => readonly RefusalWord[];
}

export const MOST_ASKS_IN_FLIGHT = 8;
const LONGEST_WAIT_SECONDS = 3_600;

export function channelProtocol<Asks extends object, Replies extends RepliesTo<Asks>>({
  word,
  waits,
  asks,
  replies,
  refusals,
}: ChannelForms<Asks, Replies>): ChannelProtocol<Asks, Replies> {
  const askType = `kelvora-local/${word}-ask`;
  const answerType = `kelvora-local/${word}-answer`;
  const codes = CODES_OF[word];
  const unavailable = `${codes}_PROVIDER_UNAVAILABLE` as const;
  const refusal = { type: oneOf([answerType]), id: isRequestId, ok: oneOf([false]) };
  const isOp = (op: unknown): op is keyof Asks => typeof op === 'string' && Object.hasOwn(asks, op);

  /** Only a provider that is unavailable may say when asking again makes sense. */
  function readRefusal(raw: Fields, isCode: Guard<ConnectionCode>): ChannelRefusal | null {
    const read = readRecord(raw, { ...refusal, code: isCode }, { retryAfterSeconds: isWait });
    if (read === null) return null;
    const { type: _, ...members } = read;
    const isTold = members.retryAfterSeconds === undefined || members.code === unavailable;
    return isTold ? Object.freeze(members) : null;
  }

  return Object.freeze<ChannelProtocol<Asks, Replies>>({
    word,
    askType,
    answerType,
    waits,
    parseAsk(raw) {
      if (!isRecord(raw) || raw.type !== askType || !isRequestId(raw.id)) return UNREADABLE;
      const { type: _, id, op, ...own } = raw;
      const members = isOp(op) ? asks[op](own) : null;
      return members === null
        ? { ok: false, id: raw.id }
        : { ok: true, ask: Object.freeze({ id, op, ...members }) as AskOf<Asks> };
    },
    readAnswer(ask, raw, nowMs) {
      if (!isRecord(raw) || raw.type !== answerType || raw.id !== ask.id) return null;
      if (raw.ok === false) {
        const allowed = refusals(ask.op).map(reason => `${codes}_${reason}` as const);
        return readRefusal(raw, oneOf(allowed));
      }
      if (raw.ok !== true) return null;
      const { type: _, id: __, ok: ___, ...own } = raw;
      const members = replies[ask.op](own, ask, nowMs);
      return members && Object.freeze({ id: ask.id, ok: true, ...members });
    },
    refusalMessage(id, code, retryAfterSeconds) {
      const told = code === unavailable && isWait(retryAfterSeconds) ? { retryAfterSeconds } : {};
      return { type: answerType, id, ok: false, code, ...told };
    },
  });
}

const isRequestId = whole(1);
const isWait = whole(1, LONGEST_WAIT_SECONDS);
const UNREADABLE = Object.freeze({ ok: false, id: null });
