import type { MailPartSetup } from '../parts/application-parts.ts';
import type { Part, PartContext } from '../parts/part.ts';
import { createShellMailChannel } from './mail-channel.ts';
import { createMailConnectionStore } from './mail-connection-store.ts';
import { type MailSettings, resolveMailSettings } from './mail-provider-settings.ts';

export const MAIL_PART_NAME = 'mail';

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
  /** Without it, before the start and after the stop, the workspace counts as locked. */
  let context: PartContext | null = null;
  let unfollow = () => {};
  const channel = createShellMailChannel({
    ...ports,
    store,
    settings,
    workspaceUnlocked: () => context?.accessSnapshot()?.state === 'unlocked',
  });
  return Object.freeze<Part>({
    name: MAIL_PART_NAME,
    wrapLauncher: channel.wrap,
    async start(given) {
      context = given;
      await store.prepare();
      unfollow();
      unfollow = given.onAccessChange(channel.notifyWorkspaceChanged);
      channel.start();
      channel.notifyWorkspaceChanged();
    },
    async stop() {
      unfollow();
      context = null;
      await channel.stop();
    },
    notifyWindowChanged: channel.notifyWindowChanged,
  });
}
