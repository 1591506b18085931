import type { ChannelEvent, Channels } from '../../../platform/channels.ts';
import type { PageCall } from '../channel-rules/channel-rule.ts';
import { type DragOutPorts, dragOutRules } from '../channel-rules/drag-out.ts';
import { type OpenExternalPorts, openExternalRules } from '../channel-rules/open-external.ts';
import {
  SAVE_ROAD_CHANNELS,
  type SaveRoadPorts,
  saveRoadRules,
} from '../channel-rules/save-roads.ts';
import { zoomRules } from '../channel-rules/zoom.ts';
import type { PageGate } from '../page-gate.ts';
import { untrustedSender } from '../untrusted-sender.ts';

export interface PageChannelPorts extends OpenExternalPorts, DragOutPorts, SaveRoadPorts {
  readonly channels: Channels;
  readonly gate: Pick<
    PageGate,
    'admitPageCall' | 'pageGateEpoch' | 'pageCallRefusal' | 'browserViewsHeld' | 'recordAppliedZoom'
  >;
}

/**
 * The channels as everything that faces a page answers them: no handler runs while the workspace
 * is closed, covered or waiting for a PIN, and no answer passes a lock.
 */
export function createPageChannels(ports: PageChannelPorts): Channels {
  const { channels, gate, log } = ports;
  const rules = [
    openExternalRules(ports),
    dragOutRules(ports),
    saveRoadRules(ports),
    zoomRules(gate.recordAppliedZoom),
  ];
  const requests = new Map(rules.flatMap(rule => Object.entries(rule.requests)));
  const messages = new Map(rules.flatMap(rule => Object.entries(rule.messages ?? {})));

  /** Null, once the log knows of it, when the gate refuses the call. */
  function admit(
    channel: string,
    event: ChannelEvent,
    values: readonly unknown[],
  ): PageCall | null {
    const epoch = gate.admitPageCall(channel);
    if (epoch === null) {
      tellRefused(channel, gate.pageCallRefusal(channel));
      return null;
    }
    return {
      event,
      values,
      isStillAdmitted: () => gate.admitPageCall(channel) === epoch,
      isOvertaken: () => gate.pageGateEpoch() !== epoch,
    };
  }

  function tellRefused(channel: string, code: string | null) {
    const road = SAVE_ROAD_CHANNELS[channel];
    if (road) log(`local-files ${road} refused by the gate: ${code}`);
  }

  const isHeld = (channel: string) =>
    channel.startsWith('managed-browser:') && gate.browserViewsHeld();

  return Object.freeze<Channels>({
    ...channels,
    handle: (channel, answer) =>
      channels.handle(channel, async (event, ...values) => {
        const call = admit(channel, event, values);
        if (call === null) return undefined;
        if (isHeld(channel)) return untrustedSender(channel);
        const run = async () => answer(event, ...values);
        const answering = requests.get(channel)?.(call, run) ?? run();
        await Promise.allSettled([answering]);
        if (!call.isOvertaken()) return answering;
        tellRefused(channel, 'LOCAL_GATE_CHANGED');
        return undefined;
      }),
    on: (channel, hear) =>
      channels.on(channel, (event, ...values) => {
        const call = admit(channel, event, values);
        if (call === null || isHeld(channel)) return;
        const run = () => hear(event, ...values);
        const rule = messages.get(channel);
        if (rule) rule(call, run);
        else run();
      }),
    answerRead: (channel, read) =>
      channels.answerRead(channel, (event, ...values) =>
        admit(channel, event, values) === null || isHeld(channel) ? null : read(event, ...values),
      ),
  });
}
