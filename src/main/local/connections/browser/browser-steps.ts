import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import type { ConnectionLog } from '../connection-log.ts';

export type BrowserSteps = ReturnType<typeof browserSteps>;

export interface BrowserStep {
  readonly connectId: string;
  readonly provider: ConnectionProvider;
  readonly signal: AbortSignal;
  /** Once its connection is written, or refused: until then it can be cancelled. */
  end(): void;
}

/** The connects that show the person their browser: one at a time, of which the newest wins. */
export function browserSteps(log: ConnectionLog) {
  let current: { readonly step: BrowserStep; readonly abort: () => void } | null = null;
  return Object.freeze({
    begin(connectId: string, provider: ConnectionProvider) {
      if (current) {
        log({ event: 'connect-superseded', provider: current.step.provider, code: 'superseded' });
        current.abort();
      }
      const controller = new AbortController();
      const step: BrowserStep = Object.freeze({
        connectId,
        provider,
        signal: controller.signal,
        end() {
          if (current?.step === step) current = null;
        },
      });
      current = { step, abort: () => controller.abort() };
      log({ event: 'connect-started', provider });
      return step;
    },
    /** Cancels the one under way, where it is the one that is meant. */
    cancel(isMeant: (step: Pick<BrowserStep, 'connectId' | 'provider'>) => boolean = () => true) {
      if (current && isMeant(current.step)) current.abort();
    },
  });
}
