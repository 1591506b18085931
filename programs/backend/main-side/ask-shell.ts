/*
 * Builds the asking function for a channel that a protocol object describes: its message types,
 * waiting times and answer reader. The returned function and the port listener share one map of
 * open asks, keyed by id, so answers may arrive in any order. Each call made here has its own map
 * and its own ids, counted from 1.
 */
import {
  type ChannelProtocol,
  type Granted,
  MOST_ASKS_IN_FLIGHT,
  type RepliesTo,
} from '../../../src/main/local/connections/channel/channel-protocol.ts';
import {
  CODES_OF,
  type CodeOf,
  type ConnectionCode,
} from '../../../src/main/local/connections/connection-codes.ts';
import { type Refusal, refused } from '../../../src/shared/coded-error.ts';
import { isRecord } from '../../../src/shared/strict-read.ts';
import { type Clock, within } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';

/** Asks the main side, one thing at a time or several, and never rejects. */
type AskShell<Asks extends object, Replies extends RepliesTo<Asks>> = <Op extends keyof Asks>(
  op: Op,
  members: Asks[Op],
) => Promise<Granted<Replies[Op]> | Refusal<ConnectionCode | AskFailure>>;

/** What only the asking side meets; no answer carries it. */
type AskFailure = CodeOf<'BUSY' | 'TIMEOUT' | 'ANSWER_INVALID'>;

export function askShell<Asks extends object, Replies extends RepliesTo<Asks>>(
  { word, askType, answerType, waits, readAnswer }: ChannelProtocol<Asks, Replies>,
  port: ParentPort,
  clock: Clock,
): AskShell<Asks, Replies> {
  // Prefix of the three refusal codes made below: a prefix of `X` gives `X_BUSY`, `X_TIMEOUT` and
  // `X_ANSWER_INVALID`.
  const codes = CODES_OF[word];
  const waiting = new Map<unknown, (answer: unknown) => void>();
  let lastId = 0;

  port.onMessage(message => {
    if (isRecord(message) && message.type === answerType) waiting.get(message.id)?.(message);
  });

  return async (op, members) => {
    if (waiting.size >= MOST_ASKS_IN_FLIGHT) return refused(`${codes}_BUSY`);
    lastId += 1;
    // The members are spread last, so they must have no `id` or `op` of their own, which would
    // replace the ones set here.
    const ask = { id: lastId, op, ...members };
    // The resolver is in the map before the ask is posted, so even an immediate answer finds it.
    const answered = new Promise<unknown>(resolve => waiting.set(ask.id, resolve));
    port.post({ type: askType, ...ask });
    const raced = await within(answered, waits[op].givenUpMs, { clock });
    waiting.delete(ask.id);
    if (raced.end !== 'done') return refused(`${codes}_TIMEOUT`);
    return readAnswer(ask, raced.value, clock.now()) ?? refused(`${codes}_ANSWER_INVALID`);
  };
}
