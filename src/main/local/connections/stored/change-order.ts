import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../../shared/contracts/connection-providers.ts';
import { keyedQueue } from '../../../../shared/queues.ts';

/**
 * Orders what changes the stored connections: one change at a time for each provider. The
 * generation tells slow work that a connect or a disconnect overtook it.
 */
export interface ChangeOrder {
  /** A failure reaches its caller alone. */
  run<T>(provider: ConnectionProvider, change: () => T | Promise<T>): Promise<T>;
  generation(provider: ConnectionProvider): number;
  /** Called within `run`, right before a connect or a disconnect changes the file. */
  begin(provider: ConnectionProvider): void;
  /** Once all that was given has ended. */
  settled(): Promise<void>;
}

export function changeOrder(): ChangeOrder {
  const { run } = keyedQueue<ConnectionProvider>();
  const generations = { microsoft: 0, google: 0 };
  return Object.freeze<ChangeOrder>({
    run,
    generation: provider => generations[provider],
    begin(provider) {
      generations[provider] += 1;
    },
    async settled() {
      await Promise.all(CONNECTION_PROVIDERS.map(provider => run(provider, () => {})));
    },
  });
}
