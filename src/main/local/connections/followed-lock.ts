import type { PartContext } from '../parts/part.ts';

/** The workspace's lock, as what is connected to the workspace obeys it. */
export function followedLock(changed: () => void) {
  let context: PartContext | null = null;
  let subscriptions: readonly (() => void)[] = [];
  /** A lock began that the snapshot does not show yet. */
  let isClosing = false;

  function leave() {
    for (const end of subscriptions) end();
    subscriptions = [];
    context = null;
  }

  return Object.freeze({
    /** False before it is followed and after it was left, and from the first instant of a lock. */
    isUnlocked: () => !isClosing && context?.accessSnapshot()?.state === 'unlocked',
    follow(given: PartContext) {
      leave();
      context = given;
      subscriptions = [
        given.onLockStarted(() => {
          isClosing = given.accessSnapshot()?.state === 'unlocked';
          changed();
        }),
        given.onAccessChange(({ state }) => {
          if (state !== 'unlocked') isClosing = false;
          changed();
        }),
      ];
    },
    leave,
  });
}
