/*
 * Decides whether the program can keep itself current on this computer, and gathers what that
 * takes. Build values, platform and installed version are checked in this order; the first that
 * fails is logged and ends in null. Only after that is the fetching session made. On Windows come
 * the installing ports too, which share one PowerShell runner.
 */
import { win32 } from 'node:path';
import type { Desktop } from '../../../platform/desktop.ts';
import type { UpdateValues } from '../../../shared/build-values.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { Clock } from '../../../shared/timers.ts';
import { START_HIDDEN_SWITCH } from '../../devices/login-item/login-item.ts';
import { windowsPowerShellPath } from '../../utils/power-shell.ts';
import type { UpdateTarget } from './checking/update-decision.ts';
import { readLocalUpdateBuild, type UsableUpdateBuild } from './feed/update-build.ts';
import type { UpdateFetch } from './fetching/transfer.ts';
import { updaterSession } from './fetching/updater-session.ts';
import type { InstallingPorts } from './service/quiet-download.ts';
import { readVersion, type Version } from './signed/version.ts';
import { checkWindowsSignature } from './windows/code-signature.ts';
import { connectionIsMetered } from './windows/metered-connection.ts';
import type { RunScript } from './windows/power-shell-script.ts';
import {
  type StartInstaller,
  startWindowsInstaller,
  startWindowsInstallerThenRelaunch,
} from './windows/windows-installer.ts';

/** How this build keeps itself current on this computer. */
export interface UpdatesHere {
  readonly build: UsableUpdateBuild;
  readonly installed: Version;
  readonly target: UpdateTarget;
  readonly fetchImpl: UpdateFetch;
  /** Null: the person hears of a new version and installs it by hand. */
  readonly installing: InstallingHere | null;
  readonly clock?: Clock | undefined;
}

export interface InstallingHere extends InstallingPorts {
  readonly startInstaller: StartInstaller;
}

/** Null: it never updates itself, and the log says why. */
export function updatesHere(
  { application, network, programs }: Pick<Desktop, 'application' | 'network' | 'programs'>,
  { values, log }: { readonly values: UpdateValues | null; readonly log: Log },
): UpdatesHere | null {
  // Returns null itself, so that a failed check can log and leave in one statement.
  const off = (why: string) => {
    log(`update: LOCAL_UPDATE_SERVICE_OFF ${why}`);
    return null;
  };
  const build = readLocalUpdateBuild(values);
  if (!build.on) return off(build.detail === null ? build.code : `${build.code} (${build.detail})`);
  // `process.arch` is what the running program was built for: an x64 build emulated on an arm64
  // computer stays with x64 files.
  const target = updateTargetHere(application.platform, process.arch);
  if (!target) return off('platform');
  // Null for a text such as `1.2.3+5` or `v1.2.3`; without a readable version there is nothing to
  // compare releases with.
  const installed = readVersion(application.version);
  if (!installed) return off('version');
  const fetchImpl = updaterSession({ feed: build.feed, network });
  const installing =
    target.platform === 'win32' ? windowsInstalling({ application, programs, build, log }) : null;
  return Object.freeze({ build, installed, target, fetchImpl, installing });
}

/** Null where updates come another way. */
function updateTargetHere(platform: NodeJS.Platform, arch: string): UpdateTarget | null {
  const kind = KINDS[platform];
  return kind ? { platform, arch: arch === 'arm64' ? arch : 'x64', kind } : null;
}

/**
 * A platform without an entry, such as `linux`, has no target, and the service stays off with the
 * reason `platform`.
 */
const KINDS: Partial<Record<NodeJS.Platform, string>> = { win32: 'nsis', darwin: 'dmg' };

function windowsInstalling({
  application: { command },
  programs,
  build: { publisher },
  log,
}: Pick<Desktop, 'application' | 'programs'> & {
  readonly build: UsableUpdateBuild;
  readonly log: Log;
}): InstallingHere {
  const powershell = windowsPowerShellPath(process.env.SystemRoot);
  // A newer PowerShell, from which the program may have been started, names modules of its own.
  const modules = win32.join(win32.dirname(powershell), 'Modules');
  // Gives the output only after exit code 0. The throw matters to the signature check, which turns
  // it into `LOCAL_UPDATE_SIGNATURE_UNCHECKABLE`, so a script that failed midway is never judged
  // by its partial output.
  const runScript: RunScript = async (args, { timeoutMs: limitMs }) => {
    const how = { limitMs, maxOutputBytes: MOST_SCRIPT_OUTPUT, env: { PSModulePath: modules } };
    const { code, stdout } = await programs.run(powershell, args, how);
    if (code !== 0) throw new Error('The script came to no good end.');
    return stdout;
  };
  return Object.freeze<InstallingHere>({
    checkSignature: (path, { signer }) =>
      checkWindowsSignature(path, { publisher, signer }, runScript),
    // The await has to come before the negation: a promise is truthy, and negating it would refuse
    // every download.
    mayDownload: async () => !(await connectionIsMetered(runScript, log)),
    // Only `at-start-hidden` goes through the script runner, because the program must come back
    // afterwards, with the switch that starts it hidden. Other modes start the installer detached
    // and hand the mode on.
    startInstaller: (installer, mode) =>
      mode === 'at-start-hidden'
        ? startWindowsInstallerThenRelaunch(
            { installer, command, args: [START_HIDDEN_SWITCH], powershell },
            runScript,
          )
        : startWindowsInstaller(installer, programs.startDetached, mode),
  });
}

/**
 * 1 MiB, 1024 times 1024 bytes, for the output of one script run.
 */
const MOST_SCRIPT_OUTPUT = 1_048_576;
