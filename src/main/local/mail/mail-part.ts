import { followedLock } from '../connections/followed-lock.ts';
import type { MailPartSetup } from '../parts/application-parts.ts';
import type { Part } from '../parts/part.ts';
import { createShellMailChannel } from './mail-channel.ts';
import { createMailConnectionStore } from './mail-connection-store.ts';
import { type MailSettings, resolveMailSettings } from './mail-provider-settings.ts';

const MAIL_PART_NAME = 'mail';

export interface MailPartOptions extends MailPartSetup {
  /** Those of the build where none are given. */
  readonly settings?: MailSettings | undefined;
}

/** The mailboxes as a part of the application: they follow its lock and its backend program. */
export function createMailPart({
  directory,
  installationId,
  mailKey,
  keyStore,
  settings = resolveMailSettings(),
  ...ports
}: MailPartOptions): Part {
  const store = createMailConnectionStore({ directory, installationId, mailKey, keyStore });
  const lock = followedLock(() => channel.notifyWorkspaceChanged());
  const channel = createShellMailChannel({
    ...ports,
    store,
    settings,
    workspaceUnlocked: lock.isUnlocked,
  });
  return Object.freeze<Part>({
    name: MAIL_PART_NAME,
    wrapLauncher: channel.wrap,
    async start(context) {
      // First: mailboxes are served, and obey the lock, even where the folder cannot be tidied.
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
