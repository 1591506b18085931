/*
 * Lets the workspace's pages show pages from outside, as views laid over their own window. One
 * registry holds the views; placement, parking, loading, closing and the network rule all read it,
 * so they agree on which views exist. A call from a page is matched to the window it came from,
 * then handed to the answer of the same name. Around a lock, `beforeGoing` has to run while the
 * views still exist, because it asks their pages what was typed; `closeViews` leaves it nobody to
 * ask.
 */
import type { KeyStore } from '../../platform/key-store.ts';
import type { Window } from '../../platform/windows.ts';
import { managedBrowser } from '../../shared/contracts/page-bridge/managed-browser.ts';
import type { PageCall } from '../../shared/contracts/page-bridge/page-call.ts';
import { shell } from '../../shared/contracts/page-bridge/shell-families.ts';
import { safely } from '../../shared/guarded.ts';
import { entriesOf } from '../../shared/record-of.ts';
import { text } from '../../shared/strict-read.ts';
import { every } from '../../shared/timers.ts';
import type { OfficeLauncher } from '../page-gate/doors/program-launches.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { isOwnPage } from '../utils/own-page.ts';
import type { Answers, ViewRequest } from './channels/answer-forms.ts';
import { type PartitionRules, viewMaker } from './channels/create-view.ts';
import { lifeAnswers } from './channels/life-answers.ts';
import { pageAnswers } from './channels/page-answers.ts';
import { placeAnswers } from './channels/place-answers.ts';
import { addressRules } from './contents/address-rules.ts';
import { findInPage } from './contents/find-in-page.ts';
import { printView } from './contents/print-view.ts';
import { safetyDecisions } from './contents/safety-decisions.ts';
import { viewContents } from './contents/view-contents.ts';
import { viewLoads } from './contents/view-loads.ts';
import { closedEditors as rememberClosedEditors } from './editors/closed-editors.ts';
import { createWordEditors, type WordEditorPorts } from './editors/word-editors.ts';
import { type FilePages, fileViews } from './files/file-views.ts';
import { netWhileLocked } from './net-while-locked.ts';
import { viewParking } from './parking.ts';
import { createTypedPages } from './typed-pages.ts';
import { createViewPlacement } from './view-placement.ts';
import { createViewRegistry } from './view-registry.ts';
import { wishesToStay } from './wishes-to-stay.ts';

export type ManagedViews = ReturnType<typeof createManagedViews>;

/** So much somebody loses whose computer loses its power. */
const KEEP_TYPED_MS = 10_000;
/** Nobody can have typed since the last time. */
const IDLE_SECONDS = 30;
const isDownloadId = text(120);

interface ManagedViewPorts extends PartitionRules, Pick<WordEditorPorts, 'editorProtection'> {
  readonly officeLauncher: OfficeLauncher;
  readonly filePages: FilePages;
  readonly keyStore: KeyStore;
  /** What comes back with the workspace's page waits for the person; never when absent. */
  readonly beginsAtRest?: (() => boolean) | undefined;
}

/** The pages from outside that the workspace's pages show inside themselves. */
export function createManagedViews(ground: PageModuleGround, ports: ManagedViewPorts) {
  const { desktop, workspacePage, siteFilter, clock } = ground;
  const { downloadRouting } = ports;
  const typed = createTypedPages(desktop.stores, ports.keyStore);
  const registry = createViewRegistry({ clock });
  /** Further windows whose pages may hold views. */
  const hosts = new Set<Window>();
  // Takes the getter and not a window, since the main window can be rebuilt while this object
  // lives on.
  const placement = createViewPlacement({ registry, getMainWindow: workspacePage.getMainWindow });
  const closedEditors = rememberClosedEditors();
  const editors = createWordEditors({ ...ports, ground, registry, placement, closedEditors });

  const safety = safetyDecisions({ registry, siteFilter });
  const loads = viewLoads({ registry, safety, siteFilter, editors, typed });
  const find = findInPage({ registry, clock });
  const rules = addressRules({ ...ports, registry, safety, editors });
  const { platform } = desktop.application;
  const print = printView(desktop);
  const contents = viewContents({ registry, editors, rules, safety, loads, find, print, platform });
  // A parked view stays in the registry without a host. Unless a window takes it within 30
  // seconds, a timer asks the registry to destroy it; a release by any other way stops that timer.
  const parking = viewParking({ registry, placement, contents, clock });
  const wishes = wishesToStay(registry, clock);
  const stopKeeping = every(clock, KEEP_TYPED_MS, () => {
    // With a tick every 10 seconds, text typed just before a pause is still kept at the next ones:
    // idle for 10 or 20 seconds passes, 30 does not. An idle time that cannot be read counts as 0,
    // so keeping goes on.
    if (safely(desktop.presence.idleSeconds, 0) < IDLE_SECONDS) void typed.keep(registry.records());
  });
  const shared = { registry, placement, parking, loads, editors, closedEditors, wishes, typed };
  const create = viewMaker({ ...ports, ...shared, desktop, contents });
  const files = fileViews({ ...ports.filePages, desktop, registry, placement, print, platform });
  const answers: Answers<ViewRequest> = {
    beginsAtRest: () => ({ success: true, atRest: ports.beginsAtRest?.() ?? false }),
    ...lifeAnswers({ ...shared, create, files, gate: ground.gate }),
    ...placeAnswers(shared),
    ...pageAnswers({ ...shared, find, print }),
  };
  for (const [name, answer] of entriesOf(answers)) {
    const call: PageCall = managedBrowser[name];
    desktop.channels.answer(call, (event, ...values) => {
      // Gathered anew at each call, as the main window may have changed and hosts come and go. A
      // sender that is no host's own page gets the call's `others` value, and no answer runs.
      const all = [workspacePage.getMainWindow(), ...hosts];
      const host = all.find(window => isOwnPage(window, event));
      return host ? answer(host, ...values) : call.others;
    });
  }
  desktop.channels.answer(shell.cancelDownload, (_, id) => {
    if (isDownloadId(id)) downloadRouting.cancel(id);
  });
  desktop.channels.answer(shell.goOnWithDownload, (_, id) =>
    isDownloadId(id) ? downloadRouting.goOn(id) : null,
  );

  workspacePage.onBeforeMainWindowRebuild(() => {
    const main = workspacePage.getMainWindow();
    // Goes before the destroying, for the registry refuses to destroy a view that still holds an
    // open document. Parked views, which have no host, end here too; those in other living windows
    // stay.
    if (main !== null) editors.rescueWordEditors(main);
    registry.destroyRecordsWhere(
      ({ host }) => host === null || host === main || host.isDestroyed(),
    );
  });

  // Sets the network rule on the default session now and on others as they are created, so it must
  // run before views make theirs. The returned function cuts only what the gate already counts as
  // locked.
  const endConnections = netWhileLocked({ ground, registry });
  const module: PageModule = {
    name: 'views',
    // 'card' and 'picker' are separate reasons to cover the main window's views. If both are set
    // and the card goes, the picker still covers them.
    hideViews: hidden => placement.setManagedBrowserViewsOccluded(hidden, 'card'),
    async beforeGoing() {
      // Pages are asked side by side, each for at most 500 ms, so many tabs wait no longer than
      // one. This also has them note their fields before `keep` reads the text.
      await wishes.hear();
      await typed.keep(registry.records());
    },
    // True when a page that asked to stay has no view now and no stored text that opens. Text that
    // cannot be unsealed reads as empty, and so counts as lost.
    losesTyped: () => wishes.areWaiting(typed.of),
    // Open Word documents remain, since the registry will not destroy them.
    closeViews: () => registry.destroyRecordsWhere(() => true),
    lock() {
      endConnections();
      files.signOut();
    },
    dispose: stopKeeping,
  };
  return Object.freeze({
    ...module,
    /** Answers the removal. */
    registerManagedBrowserHostWindow(window: Window) {
      hosts.add(window);
      // Ends only the answering of that window's calls; its views stay until they are destroyed
      // separately.
      return () => void hosts.delete(window);
    },
    destroyManagedBrowserViewsForWindow: (windowId: number) =>
      registry.destroyRecordsWhere(({ host }) => host?.id === windowId),
    /** Out of sight, though they go on running, while the main window's page asks what to share. */
    setManagedBrowserViewsOccluded: (occluded: boolean) =>
      placement.setManagedBrowserViewsOccluded(occluded, 'picker'),
    /** After a page's zoom has changed. */
    reapplyManagedBrowserBounds: placement.reapplyManagedBrowserBounds,
    /** What was typed until now is not waited for any more: its tabs are gone. */
    forgetTyped() {
      // Both go together: a waiting id whose stored text alone was cleared would make `losesTyped`
      // answer true.
      wishes.forgetAll();
      typed.forgetAll();
    },
  });
}
