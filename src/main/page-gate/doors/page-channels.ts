import type { ChannelEvent, Channels } from '../../../platform/channels.ts';
import type { Caller, PageCall } from '../../../shared/contracts/page-bridge/page-call.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { PageGate } from '../page-gate.ts';
import { laysViews } from '../view-laying.ts';
import { gateLine, OTHERS_LINES } from './refused-lines.ts';

export interface PageChannels {
  /**
   * Answers a call of those pages that may make it; all others get what its row says. The removal
   * takes the answer back.
   */
  answer<Member, Takes>(call: PageCall<Member, Takes>, answer: Answer<Member, Takes>): () => void;
}

/** What a page gives may be anything, and more or less than it should be. */
type Answer<Member, Takes> = Takes extends number
  ? Member extends (...values: infer Values extends unknown[]) => infer Answered
    ? (event: ChannelEvent, ...values: Unknown<Values>) => Answered | Awaited<Answered>
    : never
  : (event: ChannelEvent, ...values: unknown[]) => unknown;
type Unknown<Values extends unknown[]> = { [At in keyof Values]: unknown };

interface PageChannelPorts {
  readonly channels: Channels;
  readonly gate: Pick<
    PageGate,
    'admitPageCall' | 'pageGateEpoch' | 'pageCallRefusal' | 'browserViewsHeld'
  >;
  /** Whether one of them speaks. */
  readonly callers: Callers;
  readonly log: Log;
}

export type Callers = Readonly<
  Record<Exclude<Caller, 'anybody'>, (event: ChannelEvent) => boolean>
>;

/**
 * The one door of the pages' calls. No handler runs while the workspace is closed, covered or waiting
 * for a PIN, none runs for a page that may not call, and no answer passes a lock.
 */
export function createPageChannels({
  channels,
  gate,
  callers,
  log,
}: PageChannelPorts): PageChannels {
  /** Null, once the log knows of it, when the gate refuses the call. */
  function admit(channel: string): number | null {
    const epoch = gate.admitPageCall(channel);
    if (epoch === null) tellRefused(channel, gate.pageCallRefusal(channel));
    return epoch;
  }

  function tellRefused(channel: string, code: string | null) {
    const line = gateLine(channel, code);
    if (line !== null) log(line);
  }

  const isHeld = (channel: string) =>
    channel.startsWith('managed-browser:') && !laysViews(channel) && gate.browserViewsHeld();

  function mayCall({ channel, from }: PageCall, event: ChannelEvent): boolean {
    if (isHeld(channel)) return false;
    if (from === 'anybody' || callers[from](event)) return true;
    const line = OTHERS_LINES[channel];
    if (line) log(line);
    return false;
  }

  function answer(call: PageCall, run: (event: ChannelEvent, ...values: unknown[]) => unknown) {
    const { way, channel, others } = call;
    if (way === 'send') {
      return channels.on(channel, (event, ...values) => {
        if (admit(channel) !== null && mayCall(call, event)) run(event, ...values);
      });
    }
    if (way === 'read') {
      return channels.answerRead(channel, (event, ...values) => {
        if (admit(channel) === null) return null;
        return mayCall(call, event) ? run(event, ...values) : (others ?? null);
      });
    }
    return channels.handle(channel, async (event, ...values) => {
      const epoch = admit(channel);
      if (epoch === null) return undefined;
      if (!mayCall(call, event)) {
        if (others instanceof Error) throw others;
        return others;
      }
      const answering = (async () => run(event, ...values))();
      await Promise.allSettled([answering]);
      if (gate.pageGateEpoch() === epoch) return answering;
      tellRefused(channel, 'LOCAL_GATE_CHANGED');
      return undefined;
    });
  }

  return Object.freeze({ answer: answer as PageChannels['answer'] });
}
