import type { Window } from '../../platform/windows.ts';
import type { Log } from '../../shared/guarded.ts';
import type { MainWindowMaker } from '../main-window/main-window.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import type { Leave } from '../work-guard/leave.ts';

interface PageWindowRegistryPorts {
  readonly desktop: Pick<PageDesktop, 'made'>;
  readonly mainWindow: Pick<MainWindowMaker, 'getMainWindow' | 'native' | 'letGo'>;
  readonly gate: Pick<
    PageGate,
    'coverModeActive' | 'secretEntryHeld' | 'onSecretEntryHoldChange' | 'lockInProgress'
  >;
  /** The window of the open workspace came, went, or changed whether it is seen. */
  readonly onMainWindowChange: () => void;
  /** It was to be seen, and is once the cover ends. */
  readonly onHiddenForCover: (window: Window) => void;
  readonly log: Log;
}

export type PageWindowRegistry = ReturnType<typeof pageWindowRegistry>;

/**
 * Knows every window that can show the workspace and every other one that faces a page, and keeps
 * them out of sight while the workspace is covered or a PIN is typed above it.
 */
export function pageWindowRegistry(ports: PageWindowRegistryPorts) {
  const { mainWindow, gate, log } = ports;
  const pages = new Set<Window>();
  const others = new Set<Window>();
  /** They go: nobody shows them again, and none of them is the workspace's window any more. */
  const closing = new WeakSet<Window>();
  const hiddenForEntry = new Set<Window>();

  const stays = (window: Window) => !window.isDestroyed() && !closing.has(window);

  /** The PIN's own card stands above the workspace's window, which therefore stays. */
  const isBesideEntry = (window: Window) => window !== mainWindow.native();

  function hideForEntry(window: Window) {
    hiddenForEntry.add(window);
    window.hide();
  }

  function watch(window: Window, registry: Set<Window>) {
    registry.add(window);
    window.on('closed', () => {
      registry.delete(window);
      hiddenForEntry.delete(window);
    });
    window.on('show', () => {
      const told = 'local-shell window shown while hidden:';
      if (gate.coverModeActive()) {
        log(`${told} LOCAL_PAGE_WINDOW_SHOWN_WHILE_COVERED`);
        window.hide();
      } else if (gate.secretEntryHeld() && isBesideEntry(window)) {
        log(`${told} LOCAL_PAGE_WINDOW_SHOWN_DURING_HOLD`);
        hideForEntry(window);
      }
    });
  }

  ports.desktop.made.onPageWindow((window, { hiddenForHold, hiddenForCover }) => {
    watch(window, pages);
    if (hiddenForHold) hiddenForEntry.add(window);
    if (hiddenForCover) ports.onHiddenForCover(window);
    const tellMain = () => {
      if (window === mainWindow.native()) ports.onMainWindowChange();
    };
    for (const change of ['show', 'hide', 'minimize', 'restore'] as const) {
      window.on(change, tellMain);
    }
    window.on('closed', ports.onMainWindowChange);
  });
  ports.desktop.made.onOtherWindow((window, { hiddenForCover }) => {
    watch(window, others);
    if (hiddenForCover) ports.onHiddenForCover(window);
  });

  gate.onSecretEntryHoldChange(held => {
    if (held) {
      for (const window of [...pages, ...others]) {
        if (window.isVisible() && isBesideEntry(window)) hideForEntry(window);
      }
      return;
    }
    const hidden = [...hiddenForEntry].filter(stays);
    hiddenForEntry.clear();
    // A lock closes them; a cover, which takes the PIN's card away too, gives them back at its end.
    if (gate.coverModeActive()) for (const window of hidden) ports.onHiddenForCover(window);
    else if (!gate.lockInProgress()) for (const window of hidden) window.showInactive();
  });

  return Object.freeze({
    stays,
    /** Without those that close; the workspace's own first. */
    pageWindows(): readonly Window[] {
      const first = mainWindow.getMainWindow();
      const rest = [...pages].filter(window => window !== first && stays(window));
      return first === null ? rest : [first, ...rest];
    },
    /** What pages have on the screen besides: above their windows, or left by one that went. */
    otherWindows: (): readonly Window[] => [...others].filter(stays),
    /** Answers those that close from now on. */
    beginClosing(_: Leave): readonly Window[] {
      const going = [...pages].filter(stays);
      for (const window of going) closing.add(window);
      mainWindow.letGo();
      return going;
    },
  });
}
