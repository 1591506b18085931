/*
 * Assembles the mail part: connectionPart gets the mailbox kind and the setup, and calls back with
 * its ports to have the mail channel made.
 */
import { connectionPart } from '../connections/connection-part.ts';
import type { MailPartSetup } from '../parts/application-parts.ts';
import type { Part } from '../parts/part.ts';
import { createShellMailChannel } from './mail-channel.ts';
import { type MailSettings, resolveMailSettings } from './mail-provider-settings.ts';
import { MAILBOXES } from './mail-record.ts';

interface MailPartOptions extends MailPartSetup {
  /** Those of the build where none are given. */
  readonly settings?: MailSettings | undefined;
}

/** The person's mailboxes. */
export function createMailPart({
  settings = resolveMailSettings(),
  ...setup
}: MailPartOptions): Part {
  // Later members win: ports over the setup, settings and transport over both. The transport is
  // made from the settings' allowed origins.
  return connectionPart('mail', MAILBOXES, setup, ports =>
    createShellMailChannel({
      ...setup,
      ...ports,
      settings,
      transport: setup.transportTo(settings.allowedOrigins),
    }),
  );
}
