import type { ConnectionPartSetup } from '../parts/application-parts.ts';
import type { Part, PartContext } from '../parts/part.ts';
import type { ConnectionChannel } from './connection-channel.ts';
import type { ConnectionKind } from './connection-kind.ts';
import { type ConnectionStore, createConnectionStore } from './stored/connection-store.ts';
import type { StoredAccount } from './stored/stored-account.ts';

/** Connections as a part of the application: they follow its lock and its backend program. */
export function connectionPart<Connection extends StoredAccount>(
  name: string,
  kind: ConnectionKind<Connection, never>,
  { directory, installationId, key, keyStore }: ConnectionPartSetup,
  createChannel: (ports: {
    readonly store: ConnectionStore<Connection>;
    readonly workspaceUnlocked: () => boolean;
  }) => ConnectionChannel,
): Part {
  const store = createConnectionStore(kind, { directory, installationId, key, keyStore });
  const lock = followedLock(() => channel);
  const channel = createChannel({ store, workspaceUnlocked: lock.isUnlocked });
  return Object.freeze<Part>({
    name,
    wrapLauncher: channel.wrap,
    async start(context) {
      // First: connections are served, and obey the lock, even where the folder cannot be tidied.
      lock.follow(context);
      await store.prepare();
      channel.start();
      channel.notifyWorkspaceChanged();
    },
    async stop() {
      lock.leave();
      await channel.stop();
    },
    notifyWindowChanged: channel.notifyWindowChanged,
  });
}

/** The workspace's lock, as what is connected to the workspace obeys it. */
function followedLock(channel: () => ConnectionChannel) {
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
          channel().notifyWorkspaceChanged();
        }),
        given.onAccessChange(({ state }) => {
          if (state !== 'unlocked') isClosing = false;
          channel().notifyWorkspaceChanged();
        }),
        given.onBrowserEnded(() => channel().endBrowser()),
      ];
    },
    leave,
  });
}
