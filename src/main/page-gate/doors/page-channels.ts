import type { Channels } from '../../../platform/channels.ts';
import { LOCAL_FILES_CHANNELS } from '../../../shared/contracts/local-shell-contract.ts';
import { FILE_CHANNELS } from '../../../shared/contracts/page-file-channels.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { PageGate } from '../page-gate.ts';
import { untrustedSender } from '../untrusted-sender.ts';
import { laysViews } from '../view-laying.ts';

export interface PageChannelPorts {
  readonly channels: Channels;
  readonly gate: Pick<
    PageGate,
    'admitPageCall' | 'pageGateEpoch' | 'pageCallRefusal' | 'browserViewsHeld'
  >;
  readonly log: Log;
}

/** The roads on which files leave a page, and how the log calls them. */
const SAVE_ROAD_CHANNELS: Readonly<Record<string, string>> = Object.freeze({
  [FILE_CHANNELS.saveToComputer]: 'save-to-computer',
  [FILE_CHANNELS.openSavedToComputer]: 'open-saved-to-computer',
  [FILE_CHANNELS.save]: 'save-into-kelvora',
  [FILE_CHANNELS.stageForDrag]: 'stage-for-drag',
  [FILE_CHANNELS.startDrag]: 'drag-out',
  [LOCAL_FILES_CHANNELS.copyToThisComputer]: 'copy-to-this-computer',
});

/**
 * The channels as everything that faces a page answers them: no handler runs while the workspace
 * is closed, covered or waiting for a PIN, and no answer passes a lock.
 */
export function createPageChannels({ channels, gate, log }: PageChannelPorts): Channels {
  /** Null, once the log knows of it, when the gate refuses the call. */
  function admit(channel: string): number | null {
    const epoch = gate.admitPageCall(channel);
    if (epoch === null) tellRefused(channel, gate.pageCallRefusal(channel));
    return epoch;
  }

  function tellRefused(channel: string, code: string | null) {
    const road = SAVE_ROAD_CHANNELS[channel];
    if (road) log(`local-files ${road} refused by the gate: ${code}`);
  }

  const isHeld = (channel: string) =>
    channel.startsWith('managed-browser:') && !laysViews(channel) && gate.browserViewsHeld();

  return Object.freeze<Channels>({
    ...channels,
    handle: (channel, answer) =>
      channels.handle(channel, async (event, ...values) => {
        const epoch = admit(channel);
        if (epoch === null) return undefined;
        if (isHeld(channel)) return untrustedSender(channel);
        const answering = (async () => answer(event, ...values))();
        await Promise.allSettled([answering]);
        if (gate.pageGateEpoch() === epoch) return answering;
        tellRefused(channel, 'LOCAL_GATE_CHANGED');
        return undefined;
      }),
    on: (channel, hear) =>
      channels.on(channel, (event, ...values) => {
        if (admit(channel) !== null && !isHeld(channel)) hear(event, ...values);
      }),
    answerRead: (channel, read) =>
      channels.answerRead(channel, (event, ...values) =>
        admit(channel) === null || isHeld(channel) ? null : read(event, ...values),
      ),
  });
}
