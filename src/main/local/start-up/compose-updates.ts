/*
 * Decides whether this run updates itself, installs what was left waiting before the workspace
 * starts, and keeps looking for new versions while the program runs. The start and the running
 * program share the folders and the busy check, but only the running one also knows the idle lock.
 * A run may know of updates without being able to install them; it then leads the person to the
 * download page. The object handed back gives the tray its rows and the quit its part.
 */
import { BUILD_VALUES } from '../../../shared/build-values.ts';
import { updateText } from '../../../shared/texts/update-texts.ts';
import { systemClock } from '../../../shared/timers.ts';
import type { IdleLockHold } from '../../idle-lock/idle-lock-hold.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { TrayRow } from '../menus/local-tray.ts';
import type { PersonsQuit } from '../quit/persons-quit.ts';
import type { QuittingUpdates } from '../quit/quit-road.ts';
import { busyReasons } from '../updates/installing/busy-reasons.ts';
import { createInstallAtQuit } from '../updates/installing/install-at-quit.ts';
import {
  installPendingAtStart,
  makeWayForInstaller,
} from '../updates/installing/install-at-start.ts';
import { createLocalUpdateService } from '../updates/service/update-service.ts';
import { quietNotices } from '../updates/telling/quiet-notices.ts';
import { type UpdatesHere, updatesHere } from '../updates/updates-here.ts';
import type { FirstCard } from './first-card.ts';
import type { ProgramGround } from './program-ground.ts';

/** Null: this program does not update itself. */
export function updatesOfRun({ desktop, updates, log }: ProgramGround): UpdatesHere | null {
  // Only undefined means that nothing was said about updates. A null from the ports is an answer
  // too and turns them off, even in a packaged program.
  if (updates !== undefined) return updates;
  const { packaged } = desktop.application;
  return packaged ? updatesHere(desktop, { values: BUILD_VALUES.updates, log }) : null;
}

/**
 * Null: the program installs no updates here. Each answer of true says that an installer is at work,
 * which needs this process out of its way.
 */
export function updateAtStart(
  ground: ProgramGround,
  { build, installed, installing, clock }: UpdatesHere,
  card: FirstCard,
) {
  // Updates may be known here while installing is not possible, so the caller gets null and goes
  // on with its start.
  if (!installing) return null;
  const { workingCopyRoot, updates: folder } = ground.folders;
  const { notifications } = ground.desktop;
  const { language, hidden, showProgramUpdate: showInstalling } = card;
  const options = {
    ...{ ...installing, installed, folder, hidden, showInstalling, clock, log: ground.log },
    channel: build.channel,
    // No idle lock exists this early, so the reasons come from the working copies alone.
    busy: () => busyReasons({ workingCopyRoot }),
    tell: quietNotices({ notifications, build, language, log: ground.log }),
  };
  return Object.freeze({
    /** The last run has started it. */
    isUnderWay: () => makeWayForInstaller(options),
    /** Installs what waited through the last run, before anything of the workspace starts. */
    async install() {
      const isInstalling = await installPendingAtStart(options);
      // The card may say already that a new version is being installed.
      if (!isInstalling) card.setStep('preparing');
      return isInstalling;
    },
  });
}

export type SelfUpdate = ReturnType<typeof startLocalSelfUpdate>;

interface Others {
  readonly application: Pick<LocalApplication, 'current' | 'onState' | 'workspaceOpen'>;
  readonly idleLock: Pick<IdleLockHold, 'covered'>;
  readonly bringToFront: () => void;
  readonly quit: PersonsQuit;
}

/** Keeps the program current while it runs. */
export function startLocalSelfUpdate(
  ground: ProgramGround,
  here: UpdatesHere,
  { application, idleLock, bringToFront: show, quit }: Others,
) {
  const { desktop, quitRoad, log } = ground;
  const { notifications, outside } = desktop;
  // The clock is optional in what was passed in, and the system's stands in for it.
  const { build, installing, clock = systemClock } = here;
  const { workingCopyRoot, updates: folder } = ground.folders;
  const language = () => application.current().language;
  const { openAddress } = outside;
  const service = createLocalUpdateService({
    ...here,
    folder,
    tell: quietNotices({ notifications, build, language, show, openAddress, log }),
    log,
  });
  // Without installing, this holds that empty value in place of an object. This is why every use
  // below asks for it first.
  const atQuit =
    installing &&
    createInstallAtQuit({
      ...installing,
      ...service,
      // Passed as a function, so the lock's state is read when the question comes up and not when
      // the program starts.
      busy: () => busyReasons({ workingCopyRoot, locked: idleLock.covered }),
      quit,
      relaunch: quitRoad.reopenAfterEnd,
      clock,
      log,
    });
  // Only the change from closed to open tells of an update. Further states of a workspace that
  // stays open, such as a new language, do not ask the service again.
  let isOpen = false;
  application.onState(() => {
    const wasOpen = isOpen;
    isOpen = application.workspaceOpen();
    if (isOpen && !wasOpen) void service.tellUpdatedIfDue();
  });
  // Not waited for, so the composition goes on while the service starts.
  void service.start();

  /** Those of the moment. */
  function trayRows(): readonly TrayRow[] {
    // At most one row is given. An update that is ready offers the restart, even if a version is
    // also known as available; one that is merely available offers the download page; with neither
    // the list is empty.
    if (atQuit && service.waiting.readyToInstall()) {
      return [{ label: updateText('restartToUpdate', language()), click: atQuit.restartNow }];
    }
    // Reached as well when a version is ready but this program cannot install it.
    if (service.availableVersion() === null) return [];
    const click = () => openAddress(build.downloadPage);
    return [{ label: updateText('downloadNewVersion', language()), click }];
  }

  return Object.freeze({
    trayRows,
    quitting: {
      // The quit is marked before the service is stopped. If the person calls the quit off, the
      // service is resumed.
      quitStarting() {
        atQuit?.markQuitStarting();
        service.stop();
      },
      quitCalledOff: service.resume,
      // Resolves to undefined at once where nothing can be installed, so the quit has nothing to
      // wait for.
      atQuit: async (binding, signal) => atQuit?.beforeQuit(binding, signal),
    } satisfies QuittingUpdates,
  });
}
