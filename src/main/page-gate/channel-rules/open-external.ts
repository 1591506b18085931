/*
 * Stands before the handler that opens addresses, for both the request and the message form of one
 * channel. A refused address never reaches the handler, a web address or own page goes straight to
 * it, and a mail or phone address waits for the question to be answered. A request reports a no by
 * throwing, while a message just ends.
 */
import type { ChannelEvent } from '../../../platform/channels.ts';
import { WINDOW_CHANNELS } from '../../../shared/contracts/page-window-channels.ts';
import { guardedAsync, type Log } from '../../../shared/guarded.ts';
import type { ChannelRules, PageCall } from './channel-rule.ts';
import { localOpenExternalDecision } from './open-external-decision.ts';

const CHANNEL = WINDOW_CHANNELS.openExternal;

/** `not-asked`: it is not for this question to decide, and the handler refuses by itself. */
export type ExternalAddressAnswer = 'open' | 'refuse' | 'not-asked';

export interface OpenExternalPorts {
  readonly askToOpenExternalAddress: (
    call: ChannelEvent,
    address: string,
  ) => Promise<ExternalAddressAnswer>;
  readonly log: Log;
}

/** Lets no page open another program's address before the person has agreed. */
export function openExternalRules(ports: OpenExternalPorts): ChannelRules {
  const { askToOpenExternalAddress, log } = ports;

  function decide({ values: [address] }: PageCall) {
    const decision = localOpenExternalDecision(address);
    if (decision === 'refuse') log(`local-shell ${CHANNEL} refused: LOCAL_OPEN_EXTERNAL_REFUSED`);
    return decision;
  }

  /** A question that fails counts as a no. */
  async function allows({ event, values: [address] }: PageCall): Promise<boolean> {
    try {
      // Only 'refuse' stops the call; 'not-asked' gives true and leaves the decision to the
      // handler. The address is already a string here, since anything else was refused before.
      return (await askToOpenExternalAddress(event, String(address))) !== 'refuse';
    } catch {
      return false;
    }
  }

  return {
    requests: {
      async [CHANNEL](call, run) {
        const decision = decide(call);
        if (decision === 'refuse') throw new Error('EXTERNAL_OPEN_INVALID_URL');
        if (decision !== 'mail-or-phone') return run();
        if (!(await allows(call))) throw new Error('EXTERNAL_OPEN_DENIED');
        // The question may stay open for long, and a lock may come meanwhile, so admission is
        // checked again after the answer.
        return call.isStillAdmitted() ? run() : undefined;
      },
    },
    messages: {
      [CHANNEL](call, run) {
        const decision = decide(call);
        if (decision === 'refuse') return;
        if (decision !== 'mail-or-phone') return run();
        void guardedAsync(log, `local-shell ${CHANNEL}`, async () => {
          if ((await allows(call)) && call.isStillAdmitted()) run();
        });
      },
    },
  };
}
