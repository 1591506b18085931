import type { Log } from '../../../shared/guarded.ts';
import { systemClock, wait as waitOn } from '../../../shared/timers.ts';

/** The file manager needs a moment to take the folder over before this process ends. */
const SHOWING_MS = 1500;

/** Shows the profile folder only once everything in it is at rest. */
export function profileFolderRoad(ports: {
  readonly folder: string;
  readonly showItemInFolder: (folder: string) => Promise<void>;
  readonly log: Log;
  readonly wait?: ((ms: number) => Promise<void>) | undefined;
}) {
  const { folder, log, wait = ms => waitOn(systemClock, ms) } = ports;
  let asked = false;
  return Object.freeze({
    ask() {
      asked = true;
    },
    forget() {
      asked = false;
    },
    asked: () => asked,
    async afterStop() {
      if (!asked) return;
      asked = false;
      try {
        await ports.showItemInFolder(folder);
      } catch {
        log('the profile folder could not be shown: LOCAL_PROFILE_FOLDER_NOT_SHOWN');
        return;
      }
      log('the profile folder is shown: LOCAL_PROFILE_FOLDER_SHOWN');
      await wait(SHOWING_MS);
    },
  });
}
