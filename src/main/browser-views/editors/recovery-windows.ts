import type { Window } from '../../../platform/windows.ts';
import { together } from '../../../shared/queues.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { Clock } from '../../../shared/timers.ts';
import { PAGE_KINDS } from '../../page-gate/page-kinds.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { signInWindowTitle } from '../../sign-in-window/sign-in-addresses.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import type { EditorProtection } from '../../work-guard/editor-protection.ts';
import type { ViewPlacement } from '../view-placement.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

interface RecoveryWindowPorts {
  readonly ground: Pick<PageModuleGround, 'desktop' | 'gate'>;
  readonly registry: ViewRegistry;
  readonly placement: ViewPlacement;
  readonly editorProtection: Pick<EditorProtection, 'endsUnasked'>;
  readonly closeEditorAuthDialog: (record: ViewRecord) => void;
  /** Called when the user closes the window. */
  readonly onCloseWanted: (record: ViewRecord) => void;
  readonly clock: Clock;
}

/** After it has loaded, the workspace's page has this long to show its earlier documents again. */
const TAKEN_BACK_MS = 3_000;
/** A document is shown after this time even if the workspace's page is still reloading. */
const MAX_RELOAD_MS = 30_000;

/**
 * Separate windows for documents whose host page was lost. They are visible only while the workspace is
 * open and its page doesn't show them.
 */
export function recoveryWindows({
  ground: { desktop, gate },
  registry,
  placement,
  editorProtection,
  closeEditorAuthDialog,
  onCloseWanted,
  clock,
}: RecoveryWindowPorts) {
  const windows = new Map<ViewRecord, Window>();
  let lastEpoch = gate.pageGateEpoch();
  /** True while the workspace's page still has time to show its earlier documents again. */
  let isAwaited = false;
  let stopWaiting = () => {};

  // Runs in a microtask, because the code that shows the workspace's window raises it above the
  // other windows right afterwards.
  desktop.made.onPageWindow(page => page.on('show', () => queueMicrotask(followWorkspace)));
  registry.onReleased(record => {
    windows.get(record)?.destroy();
    windows.delete(record);
  });

  function followWorkspace() {
    const epoch = gate.pageGateEpoch();
    if (epoch !== lastEpoch) {
      lastEpoch = epoch;
      stopWaiting();
      isAwaited = true;
      stopWaiting = clock.after(TAKEN_BACK_MS, showDocuments);
    } else if (!isAwaited) showDocuments();
  }

  function showDocuments() {
    isAwaited = false;
    if (gate.pageGateEpoch() === null) return;
    for (const [record, window] of windows) {
      // A page that has left its document is destroyed instead of being shown with another site.
      if (!window.isVisible() && !registry.destroyManagedBrowserView(record)) show(record, window);
    }
  }

  /** Shows the documents after the page of `host` has reloaded, unless it has taken them back. */
  function showAfterReload(host: Window) {
    stopWaiting();
    isAwaited = true;
    let cancelShow = () => {};
    const finish = () => {
      stopWaiting();
      showDocuments();
    };
    stopWaiting = together([
      host.page.on('did-start-navigation', () => cancelShow()),
      host.page.on('did-finish-load', () => {
        cancelShow();
        cancelShow = clock.after(TAKEN_BACK_MS, finish);
      }),
      host.on('closed', finish),
      clock.after(MAX_RELOAD_MS, finish),
      () => cancelShow(),
    ]);
  }

  function show({ view: { page } }: ViewRecord, window: Window) {
    // A lock mutes the pages that it hides.
    page.setMuted(false);
    showAndFocus(window);
    // Without this, the window's own page would get the focus. It is empty and below the document.
    page.focus();
  }

  function open(record: ViewRecord): Window {
    const { page } = record.view;
    const title = () => signInWindowTitle(UI.wordRecoveryTitle[desktop.language()], page.url());
    const window = desktop.windows.create({
      width: 1100,
      height: 800,
      minWidth: 540,
      minHeight: 400,
      title: title(),
      show: false,
      page: { rule: PAGE_KINDS.empty },
    });
    window.on(
      'closed',
      page.on('did-navigate', () => window.setTitle(title())),
    );
    window.on('resize', () => fill(record, window));
    window.on('close', event => {
      if (!registry.isRegistered(record) || editorProtection.endsUnasked()) return;
      event.preventDefault();
      onCloseWanted(record);
    });
    return window;
  }

  function fill(record: ViewRecord, window: Window) {
    if (record.host !== window) return;
    const { width, height } = window.bounds();
    placement.setBounds(record, { x: 0, y: 0, width, height, visible: true });
  }

  function take(record: ViewRecord): boolean {
    const { host, visible, lastCssBounds, generation } = record;
    let window: Window | null = null;
    try {
      window = open(record);
      closeEditorAuthDialog(record);
      record.host = window;
      record.generation = registry.nextGeneration();
      fill(record, window);
      if (!gate.lockInProgress()) {
        if (host?.isDestroyed() === false) showAfterReload(host);
        else show(record, window);
      }
      windows.get(record)?.destroy();
      windows.set(record, window);
      return true;
    } catch {
      Object.assign(record, { host, generation });
      if (host !== null) {
        placement.applyHostedGeometry(record, { bounds: lastCssBounds, visible });
      }
      window?.destroy();
      return false;
    }
  }

  return Object.freeze({
    /**
     * Moves a document into a window of its own. If that fails, it returns false and the document
     * stays where it was.
     */
    take,
    /**
     * Closes the document's window, so that a page can show the document again. Returns false if the
     * document has no such window.
     */
    giveBack(record: ViewRecord) {
      const window = windows.get(record);
      if (window === undefined) return false;
      windows.delete(record);
      window.removeView(record.view);
      record.host = null;
      record.view.page.setMuted(false);
      window.destroy();
      return true;
    },
  });
}
