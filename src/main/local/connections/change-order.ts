import { keyedQueue } from '../../../shared/queues.ts';

/**
 * Orders what changes the stored connections: one change at a time for each provider. The
 * generation tells slow work that a connect or a disconnect overtook it.
 */
export interface ChangeOrder<Provider extends string = string> {
  /** A failure reaches its caller alone. */
  run<T>(provider: Provider, change: () => T | Promise<T>): Promise<T>;
  generation(provider: Provider): number;
  /** Called within `run`, right before a connect or a disconnect changes the file. */
  begin(provider: Provider): void;
  /** Once all that was given has ended. */
  settled(): Promise<void>;
}

export function changeOrder<Provider extends string>(): ChangeOrder<Provider> {
  const queue = keyedQueue<Provider>();
  const generations = new Map<Provider, number>();
  const known = new Set<Provider>();
  const generation = (provider: Provider) => generations.get(provider) ?? 0;
  return Object.freeze({
    run<T>(provider: Provider, change: () => T | Promise<T>): Promise<T> {
      known.add(provider);
      return queue.run(provider, change);
    },
    generation,
    begin: (provider: Provider) => void generations.set(provider, generation(provider) + 1),
    async settled() {
      await Promise.all([...known].map(provider => queue.run(provider, () => {})));
    },
  });
}
