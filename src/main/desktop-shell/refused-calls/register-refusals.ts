/*
 * Puts a handler on the channel of each refusal and counts the calls that arrive there. Messages
 * are only counted; requests are counted and then answered by the refusal's own function, with a
 * context that depends on the sender. The handlers' removals are joined into the module's dispose.
 */
import { anybody } from '../../../shared/contracts/page-bridge/page-call.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { together } from '../../../shared/queues.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { isOwnPage } from '../../utils/own-page.ts';
import { exceptionOfRefusal, LOCAL_REFUSALS, type Refusal } from './local-refusals.ts';

/** A page may call in a loop: the log gets its first call and then one line for so many. */
const LOG_EVERY = 100;

/** Gives every call of a feature that this edition lacks the feature's own answer for "off". */
export function registerLocalRefusals(
  { desktop: { channels }, siteFilter, workspacePage, log }: PageModuleGround,
  refusals: readonly Refusal[] = LOCAL_REFUSALS,
): PageModule {
  const record = refusalCounter(log);
  const context = {
    evaluateUrl: siteFilter.evaluateUrl,
    activeFilterPolicySnapshot: siteFilter.getActiveFilterPolicySnapshot,
  };
  const removals = refusals.map(refusal => {
    const { channel } = refusal;
    if (refusal.op === 'send') {
      return channels.answer(anybody.sends(channel, 'shaped'), () => record(refusal));
    }
    return channels.answer(anybody.asks(channel, 'shaped'), (event, ...args) => {
      record(refusal);
      // Checked anew for each request against the window of that moment. Any other sender is still
      // answered, but from an empty context, so the site filter is not consulted for it.
      const isWorkspace = isOwnPage(workspacePage.getMainWindow(), event);
      return refusal.answer(args, isWorkspace ? context : {});
    });
  });
  return Object.freeze({ name: 'refused calls', dispose: together(removals) });
}

function refusalCounter(log: Log) {
  // Counts are kept by channel and live as long as this registration; a second registration would
  // start from zero.
  const counts = new Map<string, number>();
  return (refusal: Refusal) => {
    const { channel, code } = refusal;
    const count = (counts.get(channel) ?? 0) + 1;
    counts.set(channel, count);
    // Calls 1, 100, 200 and so on pass; calls 2 to 99 end here, already counted.
    if (count > 1 && count % LOG_EVERY !== 0) return;
    const soFar = count > 1 ? `: ${count} refused so far` : '';
    const line = `local-refusal ${code} ${channel} (${exceptionOfRefusal(refusal)})${soFar}`;
    // Guarded because it runs before the answer is made: trouble in the log should not cost the
    // page its reply.
    safely(() => log(line), undefined);
  };
}
