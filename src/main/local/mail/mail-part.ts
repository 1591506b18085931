import { connectionPart } from '../connections/connection-part.ts';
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

/** The person's mailboxes. */
export function createMailPart({
  directory,
  installationId,
  mailKey,
  keyStore,
  settings = resolveMailSettings(),
  ...ports
}: MailPartOptions): Part {
  const store = createMailConnectionStore({ directory, installationId, mailKey, keyStore });
  return connectionPart(MAIL_PART_NAME, store, workspaceUnlocked =>
    createShellMailChannel({ ...ports, store, settings, workspaceUnlocked }),
  );
}
