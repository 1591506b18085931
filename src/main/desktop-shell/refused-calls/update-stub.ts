/*
 * Answers the pages' update calls without doing any updating. Checking and installing both lead to
 * an error event sent back to the asking page, while the two calls about the install location get
 * fixed answers.
 */
import type { ChannelEvent } from '../../../platform/channels.ts';
import { updates } from '../../../shared/contracts/page-bridge/service-families.ts';
import { safely } from '../../../shared/guarded.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { tellPage } from '../../utils/tell-page.ts';

const NO_UPDATE_SERVICE = Object.freeze({ message: 'Vimra Local has no update service yet.' });
const INSTALL_LOCATION = Object.freeze({
  status: 'not-applicable',
  canMoveToApplications: false,
  updatesCanInstall: false,
});

/** The program keeps itself up to date beside its pages, so a page that asks for it hears that it cannot. */
export function setupAutoUpdater({ desktop: { channels } }: PageModuleGround): PageModule {
  // The news travels as an event to the sender; the call itself returns nothing, so a page must
  // listen for onUpdateError to learn the outcome.
  function sayThatThereIsNone({ sender }: ChannelEvent) {
    safely(() => tellPage(sender, updates.onUpdateError, NO_UPDATE_SERVICE), undefined);
  }
  channels.answer(updates.checkForUpdates, sayThatThereIsNone);
  channels.answer(updates.installUpdate, sayThatThereIsNone);
  // The same frozen object serves each request, so it must stay free of anything that depends on
  // the caller.
  channels.answer(updates.getUpdateInstallLocation, () => INSTALL_LOCATION);
  channels.answer(updates.moveToApplicationsFolder, () => ({
    moved: false,
    reason: 'not-movable',
  }));
  return Object.freeze({ name: 'updates' });
}
