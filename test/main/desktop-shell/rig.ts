/*
 * Wires the real local desktop shell to surroundings that a test controls. What the shell asks of
 * them is written to told, placements, covers and log, and the test reads the same arrays from the
 * returned object. The window called card plays the shell window, and it is attached once the
 * shell exists, since attaching is a method of the shell. A test normally calls showWorkspace
 * first and then acts through the port, the card or lock().
 */
import type { DesktopShellOptions } from '../../../src/main/desktop-shell/desktop-shell-ports.ts';
import { createLocalDesktopShell } from '../../../src/main/desktop-shell/local-desktop-shell.ts';
import type {
  CoverCardState,
  WindowPlacement,
} from '../../../src/main/desktop-shell/window-ports.ts';
import type { LockCause } from '../../../src/main/local/access/access-snapshot.ts';
import { createMainWindowMaker } from '../../../src/main/main-window/main-window.ts';
import { createMainWindowLook } from '../../../src/main/main-window/main-window-look.ts';
import { createSiteFilter } from '../../../src/main/web-safety/site-filter.ts';
import { createEditorProtection } from '../../../src/main/work-guard/editor-protection.ts';
import { createWorkGuard } from '../../../src/main/work-guard/work-guard.ts';
import type { Window } from '../../../src/platform/windows.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { testDesktop } from '../../support/desktop.ts';
import { allSettled, manualClock } from '../../support/manual-clock.ts';
import { testPageDesktop } from '../../support/page-desktop.ts';

/** The whole desktop shell over a desktop in memory, of a workspace that is open. */
export async function desktopShellRig(given: Partial<DesktopShellOptions> = {}) {
  // Desktop, page desktop and shell share this clock, so one advance moves the timers of all
  // three. A clock passed in `given` replaces the shell's alone.
  const clock = manualClock();
  const { desktop, host, folder } = await testDesktop({ clock });
  const { pageDesktop, gate, pageSession, setEpoch, log } = testPageDesktop(desktop, { clock });
  const locks = listenerList<[cause: LockCause]>();
  const told: string[] = [];
  const card = desktop.windows.create({ width: 500, height: 600, show: false });
  // The attached callbacks read this variable when they are called, so openOver can set it long
  // after the shell was attached.
  let over: Window | null = null;
  const placements: WindowPlacement[] = [];
  const covers: CoverCardState[] = [];
  const look = createMainWindowLook(pageDesktop);

  // The epoch goes before the listeners are told, so a listener that looks at it during the lock
  // finds none.
  function lock(cause: LockCause = 'lock') {
    setEpoch(null);
    locks.tell(cause);
  }
  // `given` is spread last and not merged deeply: a test that passes `questions` replaces words,
  // ask and bringForward together.
  const shell = createLocalDesktopShell({
    application: {
      pageGate: () => ({ unlockedEpoch: gate.pageGateEpoch, onLockStarted: locks.add }),
      async lockNow() {
        // Written just when the shell itself asks for the lock. A test that calls lock() leaves no
        // such line.
        told.push('lock');
        lock();
      },
      windowChanged: () => void told.push('window changed'),
      followPageLanguage: async language => void told.push(`language ${language}`),
    },
    desktop: pageDesktop,
    mainWindow: createMainWindowMaker({ desktop: pageDesktop, look }),
    gate,
    pageSession,
    siteFilter: createSiteFilter({ stores: pageDesktop.stores, categoryOf: () => null }),
    isDNDEnabled: () => false,
    language: () => 'en',
    preferences: {
      // Differs from the shell's `en` above, so a test can see which of the two languages was
      // used.
      pageLanguage: () => 'he',
      shellLanguage: () => null,
      idleLockMinutes: () => 15,
    },
    questions: {
      words: kind => ({ message: kind, keep: 'Keep', stop: 'Stop' }),
      // Every question resolves to false at once, with no dialog. A test that needs another answer
      // gives its own questions.
      ask: async () => false,
      bringForward: () => void told.push('question forward'),
    },
    cover: { marker: null, noticeWords: () => null, coverExtension: true },
    downloadDialogTitle: () => 'Save',
    pageModules: () => [],
    makeWorkGuard: ground =>
      createWorkGuard(ground, {
        editorProtection: createEditorProtection(ground.desktop),
      }),
    clock,
    log: line => log.push(line),
    ...given,
  });
  shell.attachShellWindow({
    showForLock(placement) {
      placements.push(placement);
      card.show();
    },
    showForOperation: () => card.show(),
    // Is merely noted: unlike the two calls above, it does not show the card.
    showShellWindow: () => void told.push('card forward'),
    overWindow: () => over,
    // Destroys the window from openOver, if there is one, and leaves `card` as it is.
    putCardAway: () => over?.destroy(),
    cover: {
      // Shows and updates go to one array, so covers holds the states in order but not which call
      // brought them.
      show: (_placement, state) => void covers.push(state),
      update: state => void covers.push(state),
      hide: () => void told.push('cover ended'),
      window: () => card,
    },
  });

  return {
    ...{ shell, port: shell.mainWindowPort, desktop, pageDesktop, pageSession, gate, host, folder },
    ...{ clock, log, told, placements, covers, card, setEpoch, lock },
    settle: allSettled,
    /** As the operation does that the person has asked for. */
    async closeForBackup(): Promise<void> {
      // Asking closes nothing yet. It may resolve to a function, and the pages close when that is
      // called.
      const close = await shell.askToClosePages('removal');
      await close?.();
    },
    /** A window above the workspace, as the one in which a PIN is typed. */
    openOver(): Window {
      over = desktop.windows.create({ width: 300, height: 300 });
      return over;
    },
    /** The workspace as the person sees it. */
    async showWorkspace(): Promise<Window> {
      shell.mainWindowPort.show();
      await allSettled();
      const window = shell.mainWindowPort.native();
      if (!window?.isVisible()) throw new Error('The workspace does not show.');
      // Emptied in place, because the shell's callbacks push to this very array. A test then sees
      // what came after the workspace was shown.
      told.length = 0;
      return window;
    },
  };
}
