import { type Outcome, type Refusal, refused } from '../../../../shared/coded-error.ts';
import { MESSAGE } from '../../../../shared/contracts/child-protocol.ts';
import { safely } from '../../../../shared/guarded.ts';
import { isRecord, parseJson, whole } from '../../../../shared/strict-read.ts';
import type { Clock } from '../../../../shared/timers.ts';
import { LOCAL_BACKEND_CHILD } from '../../programs/child-definitions.ts';
import type {
  LaunchRecord,
  ProcessHandle,
  ProcessLauncher,
} from '../../programs/process-launcher.ts';
import { CODES_OF, type ConnectionCode } from '../connection-codes.ts';
import type { ConnectionLog } from '../connection-log.ts';
import {
  type AskOf,
  type AskReading,
  type ChannelProtocol,
  MOST_ASKS_IN_FLIGHT,
  type RepliesTo,
} from './channel-protocol.ts';

interface BackendLinkOptions<Asks extends object, Replies extends RepliesTo<Asks>> {
  readonly protocol: ChannelProtocol<Asks, Replies>;
  /** Shorter limits than the protocol's own. */
  readonly limits?: AskLimits<Asks> | undefined;
  /** What comes after an ask's limit is dropped. */
  readonly answers: Answers<Asks, Replies>;
  /** The answer to an ask that was not carried out in time. */
  readonly atLimit: (ask: AskOf<Asks>) => Refusal<ConnectionCode>;
  readonly backendReady: () => void;
  readonly clock: Clock;
  readonly log: ConnectionLog;
}

export type AskLimits<Asks> = Partial<Readonly<Record<keyof Asks, number>>>;

/** What carries out each ask; its answer has no id yet. */
export type Answers<Asks extends object, Replies extends RepliesTo<Asks>> = {
  readonly [Op in keyof Asks]: (
    ask: AskOf<Asks, Op>,
    limitAtMs: number,
  ) => Promise<Outcome<Replies[Op], ConnectionCode>>;
};

/** One launched backend, with the asks of it that wait for an answer. */
interface Attachment {
  readonly handle: ProcessHandle;
  /** What cancels the limit of each, by its id. */
  readonly waiting: Map<number, () => void>;
  ready: boolean;
}

/** The shell's end of one channel with the backend program, over whichever backend runs now. */
export function backendLink<Asks extends object, Replies extends RepliesTo<Asks>>({
  protocol,
  limits: given = {},
  answers,
  atLimit,
  backendReady,
  clock,
  log,
}: BackendLinkOptions<Asks, Replies>) {
  const { word, answerType } = protocol;
  const codes = CODES_OF[word];
  const limitOf = limitsOf(protocol, given);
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

  function admit(attachment: Attachment, reading: AskReading<AskOf<Asks>>) {
    const { waiting } = attachment;
    const id = reading.ok ? reading.ask.id : reading.id;
    // The answer to a second ask of one id could not be told from the first one's.
    const isTaken = id !== null && waiting.has(id);
    if (reading.ok && !isTaken && waiting.size < MOST_ASKS_IN_FLIGHT) {
      void carryOutInTime(attachment, reading.ask);
      return;
    }
    log({ event: 'ask-refused', code: reading.ok ? 'limit-reached' : `${codes}_REQUEST_INVALID` });
    if (id !== null && !isTaken)
      post(attachment, protocol.refusalMessage(id, `${codes}_REQUEST_INVALID`));
  }

  async function carryOutInTime<Op extends keyof Asks>(
    attachment: Attachment,
    ask: AskOf<Asks, Op>,
  ) {
    const limitMs = limitOf(ask.op);
    const limitAtMs = clock.elapsed() + limitMs;
    const cancelLimit = clock.after(limitMs, () => finish(atLimit(ask)));
    attachment.waiting.set(ask.id, cancelLimit);
    const finish = (reply: Outcome<object, ConnectionCode>) => {
      // The id may have been used again by now.
      if (attachment.waiting.get(ask.id) !== cancelLimit) return;
      attachment.waiting.delete(ask.id);
      cancelLimit();
      post(attachment, checkedAnswer(ask, reply));
    };
    try {
      finish(await answers[ask.op](ask, limitAtMs));
    } catch {
      log({ event: 'unexpected-failure', code: 'channel' });
      finish(refused(`${codes}_FAILED`));
    }
  }

  /** As the backend will read it: what it would not take is not sent. */
  function checkedAnswer(ask: AskOf<Asks>, reply: Outcome<object, ConnectionCode>): object {
    const { id } = ask;
    const message = reply.ok
      ? { type: answerType, id, ...reply }
      : protocol.refusalMessage(id, reply.code, reply.retryAfterSeconds);
    const travelled = parseJson(JSON.stringify(message));
    if (protocol.readAnswer(ask, travelled, clock.now()) !== null) return message;
    log({ event: 'ask-refused', code: 'answer-refused' });
    return protocol.refusalMessage(id, `${codes}_FAILED`);
  }

  function post(attachment: Attachment, message: object) {
    const isHeard = attachment === current && !stopped;
    if (isHeard && safely(() => attachment.handle.send(message), false)) return;
    log({ event: 'answer-dropped', code: 'channel' });
  }

  return Object.freeze({
    /** A launcher through which the link meets every backend that is launched. */
    wrap: (launcher: ProcessLauncher): ProcessLauncher =>
      Object.freeze({
        kind: `${launcher.kind}+${word}`,
        launch(record: LaunchRecord) {
          const handle = launcher.launch(record);
          if (record.name === LOCAL_BACKEND_CHILD) attach(handle);
          return handle;
        },
      }),
    /** Tells a backend that is ready; false when there is none, and the notice is not kept. */
    tell(notice: object) {
      const backend = stopped || !current?.ready ? null : current.handle;
      return backend !== null && safely(() => backend.send(notice), false);
    },
    /** For good: nothing is heard or said any more. */
    stop() {
      stopped = true;
    },
  });
}

const SHORTEST_LIMIT_MS = 50;

function limitsOf<Asks extends object>(
  { word, waits }: Pick<ChannelProtocol<Asks, RepliesTo<Asks>>, 'word' | 'waits'>,
  given: AskLimits<Asks>,
): (op: keyof Asks) => number {
  for (const [op, limitMs] of Object.entries(given)) {
    const isOwn =
      Object.hasOwn(waits, op) &&
      whole(SHORTEST_LIMIT_MS, waits[op as keyof Asks].answeredMs)(limitMs);
    if (!isOwn) {
      throw new Error(`The ${word} limit for ${op} must be between 50 ms and the protocol's own.`);
    }
  }
  return op => given[op] ?? waits[op].answeredMs;
}
