import type { Desktop } from '../../../platform/desktop.ts';
import type { RemovalHooks } from '../application/removal/removal-ports.ts';
import { REMOVAL_FINISH_SWITCH } from '../removal/local-workspace-removal.ts';
import { computerPlaces } from './run-settings.ts';

/** What removing the workspace needs of the computer. */
export function removalHooks(
  { application: app, programs }: Pick<Desktop, 'application' | 'programs'>,
  quit: () => void,
): RemovalHooks {
  return Object.freeze({
    places: computerPlaces(app),
    appName: app.name(),
    startFinishingMode(handover: string) {
      // A run from the sources has no program of its own that could finish the removal.
      if (!app.packaged) return false;
      programs.startDetached(app.executable, [REMOVAL_FINISH_SWITCH], handover).catch(() => {});
      return true;
    },
    async runSecurity(args: readonly string[]) {
      return (await programs.run('/usr/bin/security', args, { limitMs: 10_000 })).code;
    },
    quit,
  });
}
