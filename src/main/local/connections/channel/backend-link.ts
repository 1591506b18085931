import { type Outcome, refused } from '../../../../shared/coded-error.ts';
import { MESSAGE } from '../../../../shared/contracts/child-protocol.ts';
import { safely } from '../../../../shared/guarded.ts';
import { type Fields, isRecord, parseJson, whole } from '../../../../shared/strict-read.ts';
import type { Clock } from '../../../../shared/timers.ts';
import type { ToldEvent } from '../../log/event-vocabulary.ts';
import { LOCAL_BACKEND_CHILD } from '../../programs/child-definitions.ts';
import type {
  LaunchRecord,
  ProcessHandle,
  ProcessLauncher,
} from '../../programs/process-launcher.ts';
import type { AskReading } from './channel-reading.ts';

/** The shell's end of one channel with the backend program, over whichever backend runs now. */
export interface BackendLink {
  /** A launcher through which the link meets every backend that is launched. */
  wrap(launcher: ProcessLauncher): ProcessLauncher;
  /** Tells a backend that is ready; false when there is none, and the notice is not kept. */
  tell(notice: object): boolean;
  /** For good: nothing is heard or said any more. */
  stop(): void;
}

export interface BackendLinkOptions<
  Op extends string,
  Ask extends AnyAsk<Op>,
  Code extends string,
> {
  /** The channel's word in the launcher's label. */
  readonly word: string;
  readonly protocol: ChannelProtocol<Op, Ask, Code>;
  /** Shorter limits than the protocol's own. */
  readonly limits?: Partial<Readonly<Record<Op, number>>> | undefined;
  /** Carries out an ask. What comes after the limit is dropped. */
  readonly carryOut: (ask: Ask, limitAtMs: number) => Promise<Reply<Code>>;
  /** The answer to an ask that was not carried out in time. */
  readonly atLimit: (ask: Ask) => Reply<Code>;
  readonly backendReady: () => void;
  readonly clock: Clock;
  readonly log: (event: ToldEvent<'ask-refused' | 'answer-dropped' | 'unexpected-failure'>) => void;
}

export interface ChannelProtocol<Op extends string, Ask extends AnyAsk<Op>, Code extends string> {
  readonly askType: string;
  readonly parseAsk: (raw: unknown) => AskReading<Ask>;
  /** The reader that the backend program applies. */
  readonly readAnswer: (ask: Ask, raw: unknown, nowMs: number) => object | null;
  readonly answerMessage: (answer: { readonly id: number; readonly ok: true }) => object;
  readonly refusalMessage: (id: number, code: Code, retryAfterSeconds?: number) => object;
  readonly asksInFlightMax: number;
  /** By operation, when an ask is answered at the latest. */
  readonly limitsMs: Readonly<Record<Op, number>>;
  readonly invalid: Code;
  readonly failed: Code;
}

export interface AnyAsk<Op extends string> {
  readonly id: number;
  readonly op: Op;
}

/** An answer without the id of its ask. */
export type Reply<Code extends string> = Outcome<Fields, Code>;

/** One launched backend, with the asks of it that wait for an answer. */
interface Attachment {
  readonly handle: ProcessHandle;
  /** What cancels the limit of each, by its id. */
  readonly waiting: Map<number, () => void>;
  ready: boolean;
}

export function backendLink<Op extends string, Ask extends AnyAsk<Op>, Code extends string>({
  word,
  protocol,
  limits: given = {},
  carryOut,
  atLimit,
  backendReady,
  clock,
  log,
}: BackendLinkOptions<Op, Ask, Code>): BackendLink {
  const limits = limitsOf(word, protocol.limitsMs, given);
  let current: Attachment | null = null;
  let stopped = false;

  function attach(handle: ProcessHandle) {
    const attachment: Attachment = { handle, waiting: new Map(), ready: false };
    const replaced = current;
    current = attachment;
    if (replaced) detach(replaced);
    handle.onMessage(message => hear(attachment, message));
    handle.onExit(() => detach(attachment));
  }

  /** What its asks began goes on, but nobody is left to be answered. */
  function detach(attachment: Attachment) {
    if (current === attachment) current = null;
    for (const cancelLimit of attachment.waiting.values()) cancelLimit();
    attachment.waiting.clear();
  }

  function hear(attachment: Attachment, message: unknown) {
    if (stopped || !isRecord(message)) return;
    if (message.type === MESSAGE.ready) {
      if (attachment !== current || attachment.ready) return;
      attachment.ready = true;
      backendReady();
    } else if (message.type === protocol.askType) {
      admit(attachment, protocol.parseAsk(message));
    }
  }

  function admit(attachment: Attachment, reading: AskReading<Ask>) {
    const { waiting } = attachment;
    const id = reading.ok ? reading.ask.id : reading.id;
    // The answer to a second ask of one id could not be told from the first one's.
    const isTaken = id !== null && waiting.has(id);
    if (reading.ok && !isTaken && waiting.size < protocol.asksInFlightMax) {
      void carryOutInTime(attachment, reading.ask);
      return;
    }
    log({ event: 'ask-refused', code: reading.ok ? 'limit-reached' : protocol.invalid });
    if (id !== null && !isTaken) post(attachment, protocol.refusalMessage(id, protocol.invalid));
  }

  async function carryOutInTime(attachment: Attachment, ask: Ask) {
    const limitMs = limits[ask.op];
    const limitAtMs = clock.now() + limitMs;
    const cancelLimit = clock.after(limitMs, () => finish(atLimit(ask)));
    attachment.waiting.set(ask.id, cancelLimit);
    const finish = (reply: Reply<Code>) => {
      // The id may have been used again by now.
      if (attachment.waiting.get(ask.id) !== cancelLimit) return;
      attachment.waiting.delete(ask.id);
      cancelLimit();
      post(attachment, checkedAnswer(ask, reply));
    };
    try {
      finish(await carryOut(ask, limitAtMs));
    } catch {
      log({ event: 'unexpected-failure', code: 'channel' });
      finish(refused(protocol.failed));
    }
  }

  /** As the backend will read it: what it would not take is not sent. */
  function checkedAnswer(ask: Ask, reply: Reply<Code>): object {
    const { id } = ask;
    const message = reply.ok
      ? protocol.answerMessage({ id, ...reply })
      : protocol.refusalMessage(id, reply.code, reply.retryAfterSeconds);
    const travelled = parseJson(JSON.stringify(message));
    if (protocol.readAnswer(ask, travelled, clock.now()) !== null) return message;
    log({ event: 'ask-refused', code: 'answer-refused' });
    return protocol.refusalMessage(id, protocol.failed);
  }

  function post(attachment: Attachment, message: object) {
    const isHeard = attachment === current && !stopped;
    if (isHeard && safely(() => attachment.handle.send(message), false)) return;
    log({ event: 'answer-dropped', code: 'channel' });
  }

  return Object.freeze({
    wrap: (launcher: ProcessLauncher) =>
      Object.freeze({
        kind: `${launcher.kind}+${word}`,
        launch(record: LaunchRecord) {
          const handle = launcher.launch(record);
          if (record.name === LOCAL_BACKEND_CHILD) attach(handle);
          return handle;
        },
      }),
    tell(notice: object) {
      const backend = stopped || !current?.ready ? null : current.handle;
      return backend !== null && safely(() => backend.send(notice), false);
    },
    stop() {
      stopped = true;
    },
  });
}

const SHORTEST_LIMIT_MS = 50;

function limitsOf<Ops extends Readonly<Record<string, number>>>(
  word: string,
  own: Ops,
  given: Partial<Ops>,
): Ops {
  for (const [op, limitMs] of Object.entries(given)) {
    const isOwn = Object.hasOwn(own, op) && whole(SHORTEST_LIMIT_MS, own[op])(limitMs);
    if (!isOwn) {
      throw new Error(`The ${word} limit for ${op} must be between 50 ms and the protocol's own.`);
    }
  }
  return { ...own, ...given };
}
