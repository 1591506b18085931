/*
 * Gathers what a removal needs from the platform: the places on this computer, the program's name,
 * a way to start the finishing stage, and the macOS security tool. The removal itself is run by
 * whoever receives these hooks.
 */
import type { Application } from '../../../platform/application.ts';
import type { Programs } from '../../../platform/programs.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { RemovalHooks } from '../application/removal/removal-ports.ts';
import { REMOVAL_FINISH_SWITCH } from '../removal/removal-switches.ts';
import { computerPlaces } from './run-settings.ts';

/** What removing the workspace needs of the computer. */
export function removalHooks(
  computer: {
    readonly application: Pick<
      Application,
      'platform' | 'packaged' | 'command' | 'name' | 'folder'
    >;
    readonly programs: Pick<Programs, 'startDetached' | 'run'>;
  },
  { quit, log }: { readonly quit: () => void; readonly log: Log },
): RemovalHooks {
  const { application: app, programs } = computer;
  return Object.freeze({
    places: computerPlaces(app),
    appName: app.name(),
    startFinishingMode(handover: string) {
      // A run from the sources has no program of its own that could finish the removal.
      if (!app.packaged) return false;
      // The command may carry arguments of its own, which must stay ahead of the switch.
      const [executable, ...beforeArguments] = app.command;
      programs
        .startDetached(executable, [...beforeArguments, REMOVAL_FINISH_SWITCH], handover)
        .catch(() => log('the removal: stage 2 did not start'));
      // True means that the start was asked for; a later failure reaches only the log.
      return true;
    },
    // Answers the exit code alone, with a limit of ten seconds for the tool.
    async runSecurity(args: readonly string[]) {
      return (await programs.run('/usr/bin/security', args, { limitMs: 10_000 })).code;
    },
    quit,
  });
}
