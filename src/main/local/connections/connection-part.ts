import type { Part } from '../parts/part.ts';
import type { ConnectionChannel } from './connection-ground.ts';
import { followedLock } from './followed-lock.ts';

/** Connections as a part of the application: they follow its lock and its backend program. */
export function connectionPart(
  name: string,
  store: { prepare(): Promise<void> },
  createChannel: (workspaceUnlocked: () => boolean) => ConnectionChannel,
): Part {
  const lock = followedLock(() => channel.notifyWorkspaceChanged());
  const channel = createChannel(lock.isUnlocked);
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
    notifyWindowChanged: () => channel.notifyWindowChanged?.(),
  });
}
