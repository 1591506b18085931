import type { ChannelEvent } from '../../../platform/channels.ts';
import { UPDATE_CHANNELS } from '../../../shared/contracts/shell-service-channels.ts';
import { safely } from '../../../shared/guarded.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';

const NO_UPDATE_SERVICE = Object.freeze({ message: 'Vimra Local has no update service yet.' });
const INSTALL_LOCATION = Object.freeze({
  status: 'not-applicable',
  canMoveToApplications: false,
  updatesCanInstall: false,
});

/** The program keeps itself up to date beside its pages, so a page that asks for it hears that it cannot. */
export function setupAutoUpdater({
  desktop: { channels },
  isTrustedShellSender,
}: PageModuleGround): PageModule {
  function sayThatThereIsNone(event: ChannelEvent) {
    if (!isTrustedShellSender(event)) return;
    safely(() => event.sender.send(UPDATE_CHANNELS.error, NO_UPDATE_SERVICE), undefined);
  }
  channels.on(UPDATE_CHANNELS.check, sayThatThereIsNone);
  channels.on(UPDATE_CHANNELS.install, sayThatThereIsNone);
  channels.handle(UPDATE_CHANNELS.installLocation, event =>
    isTrustedShellSender(event) ? INSTALL_LOCATION : null,
  );
  channels.handle(UPDATE_CHANNELS.moveToApplications, event => ({
    moved: false,
    reason: isTrustedShellSender(event) ? 'not-movable' : 'untrusted-sender',
  }));
  return Object.freeze({ name: 'updates' });
}
