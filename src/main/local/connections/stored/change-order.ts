import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../../shared/contracts/connection-providers.ts';
import { keyedQueue } from '../../../../shared/queues.ts';

export type ChangeOrder = ReturnType<typeof changeOrder>;

/**
 * Orders what changes the stored connections: one change at a time for each provider. The
 * generation tells slow work that a connect or a disconnect overtook it.
 */
export function changeOrder() {
  const { run } = keyedQueue<ConnectionProvider>();
  const generations = { microsoft: 0, google: 0 };
  return Object.freeze({
    /** A failure reaches its caller alone. */
    run,
    generation: (provider: ConnectionProvider) => generations[provider],
    /** Called within `run`, right before a connect or a disconnect changes the file. */
    begin(provider: ConnectionProvider) {
      generations[provider] += 1;
    },
    /** Once all that was given has ended. */
    async settled() {
      await Promise.all(CONNECTION_PROVIDERS.map(provider => run(provider, () => {})));
    },
  });
}
