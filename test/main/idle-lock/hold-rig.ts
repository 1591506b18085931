import type { CoverCardState } from '../../../src/main/desktop-shell/window-ports.ts';
import type { CoverMarker } from '../../../src/main/idle-lock/cover-marker.ts';
import { createIdleLockHold } from '../../../src/main/idle-lock/idle-lock-hold.ts';
import type { IdleLockHost } from '../../../src/main/idle-lock/idle-lock-ports.ts';
import type { Window } from '../../../src/platform/windows.ts';
import { testDesktop } from '../../support/desktop.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';
import { openGate } from '../../support/page-desktop.ts';

export const LIMIT = 900;

/**
 * An open workspace with a main window and a second one, at ten o'clock, whose person has been away
 * for as long as the idle limit.
 */
export async function holdRig(ports: Partial<IdleLockHost> = {}) {
  const clock = manualClock(Date.UTC(2026, 0, 1, 10));
  const { desktop, host: screen } = await testDesktop({ clock });
  const { gate, setEpoch } = openGate();
  const size = { width: 800, height: 600 };
  const [main, second, shell] = [1, 2, 3].map(() => desktop.windows.create(size)) as [
    Window,
    Window,
    Window,
  ];
  shell.hide();
  await settled();

  const log: string[] = [];
  const cards: (CoverCardState | 'hidden')[] = [];
  const asked: number[] = [];
  const away = { seconds: LIMIT };
  let epoch = 1;
  let locks = 0;

  const hold = createIdleLockHold({
    gate,
    clock,
    log: line => log.push(line),
    idleSeconds: () => away.seconds,
    limitSeconds: () => LIMIT,
    language: () => 'en',
    keepComputerAwake: () => desktop.presence.keepAwake('computer'),
    createNotification: desktop.notifications.create,
    remember: () => {},
    noticeWords: time => ({ title: 'Covered', body: `until ${time}` }),
    pageWindows: () => [main, second].filter(window => !window.isDestroyed()),
    otherWindows: () => [],
    mainWindow: () => main,
    allPages: desktop.pages.all,
    placement: () => ({ bounds: main.bounds(), fullScreen: false, zoomFactor: 1 }),
    card: () => ({
      show(_, state) {
        cards.push(state);
        shell.show();
      },
      update: state => cards.push(state),
      hide() {
        cards.push('hidden');
        shell.hide();
      },
      window: () => shell,
    }),
    bringCard: () => {},
    marker: null,
    itemZero: () => {},
    withdrawNotifications: () => {},
    releasePageKeepAwake: () => {},
    clearOwnClipboard: () => {},
    refusePickerAndApprovals: () => {},
    abortMessageBoxes: () => {},
    askToPreserve: async page => asked.push(page.id),
    async lock() {
      if (!hold.lockCovers('request', away.seconds, LIMIT)) lock();
    },
    coverExtension: true,
    ...ports,
  });

  /** What every lock does: the epoch ends, and the hold hears of it first. */
  function lock() {
    locks += 1;
    setEpoch(null);
    hold.lockStarted('lock');
  }

  return {
    hold,
    gate,
    clock,
    desktop,
    screen,
    main,
    second,
    shell,
    log,
    cards,
    /** The pages that were asked to keep their work. */
    asked,
    away,
    lock,
    locks: () => locks,
    unlock() {
      epoch += 1;
      setEpoch(epoch);
    },
    report: (...kinds: string[]) => hold.report({ kinds }, main.page),
    saved: (failed: number) => hold.outcome({ failed }, main.page),
    /** The idle check, as the lock asks it. */
    idleCheck: () => hold.idleLockWaits(away.seconds, LIMIT),
    /** Until `ms` have passed, with the page telling of its recording as it must. */
    async recordFor(ms: number) {
      for (let passed = 0; passed < ms; passed += 30_000) {
        await clock.advance(Math.min(30_000, ms - passed));
        if (hold.recordingReported()) hold.report({ kinds: ['dictation'] }, main.page);
      }
    },
  };
}

export type HoldRig = Awaited<ReturnType<typeof holdRig>>;

/** The marker file of a run, and what a run before may have left. */
export function memoryMarker(found = false) {
  let stands = found;
  const marker: CoverMarker = {
    found: () => found,
    async set() {
      stands = true;
    },
    async clear() {
      stands = false;
    },
  };
  return { marker, stands: () => stands };
}
