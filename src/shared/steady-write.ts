import { succeeds } from './guarded.ts';
import { type SerialQueue, serialQueue } from './queues.ts';
import { type Clock, systemClock } from './timers.ts';

/** A full disk may have room again a moment later. */
const AGAIN_MS = 5_000;

/**
 * Brings what holds at the moment of the write to the disk, one write after the other. Whoever asks
 * hears how that one went; what failed is tried again until the disk has it.
 */
export function steadyWrite({
  write,
  queue = serialQueue(),
  clock = systemClock,
}: {
  readonly write: () => Promise<void>;
  readonly queue?: SerialQueue | undefined;
  readonly clock?: Clock | undefined;
}): () => Promise<void> {
  let cancel = () => {};
  return function run() {
    return queue.run(async () => {
      cancel();
      try {
        await write();
      } catch (error) {
        cancel = clock.after(AGAIN_MS, () => void succeeds(run()));
        throw error;
      }
    });
  };
}
