/*
 * Matches asks with answers on one channel, where the caller builds each ask and reads its answer.
 * The channel supplies message types, limits and refusal codes; the two functions given with each
 * call supply the rest. An id handed to the first function links the posted ask, its entry in the
 * map and the answer that settles it.
 */
import { type Refusal, refused } from '../../../src/shared/coded-error.ts';
import { isRecord } from '../../../src/shared/strict-read.ts';
import { type Clock, within } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';

/** One channel to the main side, as its asking end needs it. */
export interface AskingEnd<Op extends string, Code extends string> {
  readonly askType: string;
  readonly answerType: string;
  readonly asksInFlightMax: number;
  /**
   * Looked up by the `op` of the ask, so each operation has its own limit.
   */
  readonly timeoutsMs: Readonly<Record<Op, number>>;
  readonly busy: Code;
  readonly timeout: Code;
  readonly answerInvalid: Code;
}

/** Puts one ask at a time or several, and never rejects. */
export type PutAsk<Op extends string, Code extends string> = <
  Ask extends { readonly id: number; readonly op: Op },
  Answer,
>(
  askOf: (id: number) => Ask,
  readAnswer: (ask: Ask, raw: unknown, nowMs: number) => Answer | null,
) => Promise<Answer | Refusal<Code>>;

export function channelAsks<Op extends string, Code extends string>(
  channel: AskingEnd<Op, Code>,
  port: ParentPort,
  clock: Clock,
): PutAsk<Op, Code> {
  const waiting = new Map<unknown, (answer: unknown) => void>();
  let lastId = 0;

  port.onMessage(message => {
    if (isRecord(message) && message.type === channel.answerType)
      waiting.get(message.id)?.(message);
  });

  return async (askOf, readAnswer) => {
    if (waiting.size >= channel.asksInFlightMax) return refused(channel.busy);
    lastId += 1;
    // The ask must carry the id it is given: the entry is kept under `ask.id`, and a repeated id
    // would replace the resolver of an ask still open.
    const ask = askOf(lastId);
    const answered = new Promise<unknown>(resolve => waiting.set(ask.id, resolve));
    port.post({ type: channel.askType, ...ask });
    const raced = await within(answered, channel.timeoutsMs[ask.op], { clock });
    waiting.delete(ask.id);
    if (raced.end !== 'done') return refused(channel.timeout);
    // A reader tells by null that the answer does not fit its ask; the caller then gets the
    // channel's own code for that.
    return readAnswer(ask, raced.value, clock.now()) ?? refused(channel.answerInvalid);
  };
}
