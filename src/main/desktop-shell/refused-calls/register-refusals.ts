import { type Log, safely } from '../../../shared/guarded.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { exceptionOfRefusal, LOCAL_REFUSALS, type Refusal } from './local-refusals.ts';

/** A page may call in a loop: the log gets its first call and then one line for so many. */
const LOG_EVERY = 100;

/** Gives every call of a feature that this edition lacks the feature's own answer for "off". */
export function registerLocalRefusals(
  { desktop: { channels }, siteFilter, isTrustedShellSender, log }: PageModuleGround,
  refusals: readonly Refusal[] = LOCAL_REFUSALS,
): PageModule {
  const record = refusalCounter(log);
  const context = {
    evaluateUrl: siteFilter.evaluateUrl,
    activeFilterPolicySnapshot: siteFilter.getActiveFilterPolicySnapshot,
  };
  const removals = refusals.map(refusal => {
    if (refusal.op === 'send') return channels.on(refusal.channel, () => record(refusal));
    return channels.handle(refusal.channel, (event, ...args) => {
      record(refusal);
      return refusal.answer(args, isTrustedShellSender(event) ? context : {});
    });
  });
  return Object.freeze({
    name: 'refused calls',
    dispose() {
      for (const remove of removals) remove();
    },
  });
}

function refusalCounter(log: Log) {
  const counts = new Map<string, number>();
  return (refusal: Refusal) => {
    const { channel, code } = refusal;
    const count = (counts.get(channel) ?? 0) + 1;
    counts.set(channel, count);
    if (count > 1 && count % LOG_EVERY !== 0) return;
    const soFar = count > 1 ? `: ${count} refused so far` : '';
    const line = `local-refusal ${code} ${channel} (${exceptionOfRefusal(refusal)})${soFar}`;
    safely(() => log(line), undefined);
  };
}
