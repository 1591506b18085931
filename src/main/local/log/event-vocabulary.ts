import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../shared/contracts/connection-providers.ts';
import { safely } from '../../../shared/guarded.ts';
import { isRecord, oneOf, whole } from '../../../shared/strict-read.ts';
import type { LoggedEvent } from './event-line.ts';

/** What a step tells of itself; a code may be a provider's own word, which is then not kept. */
interface ToldEvent<Event extends string> extends LoggedEvent {
  readonly event: Event;
  readonly provider?: ConnectionProvider | undefined;
}

const isProvider = oneOf(CONNECTION_PROVIDERS);
const isCount = whole(0, 1e12);

/**
 * Lets only known words and whole numbers through to a log, so that no address, token or message
 * of a provider can reach it, whatever a step hands over. `codeFor` answers what is kept of a code.
 */
export function eventVocabulary<const Event extends string>(
  events: readonly Event[],
  codeFor: (code: unknown) => string | null,
) {
  const isEvent = oneOf(events);
  return (sink?: (event: LoggedEvent) => void) =>
    (told: ToldEvent<Event>): void => {
      if (!isRecord(told) || !isEvent(told.event)) return;
      const { event, provider, code, count, ms } = told;
      const keptCode = code === undefined ? null : codeFor(code);
      const kept = Object.freeze({
        event,
        ...(isProvider(provider) && { provider }),
        ...(keptCode !== null && { code: keptCode }),
        ...(isCount(count) && { count }),
        ...(isCount(ms) && { ms }),
      });
      safely(() => sink?.(kept), undefined);
    };
}

export function knownOrOther(codes: readonly string[]) {
  const isKnown = oneOf(codes);
  return (code: unknown) => (isKnown(code) ? code : 'other');
}
