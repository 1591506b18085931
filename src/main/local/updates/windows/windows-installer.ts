import type { ProgramCommand } from '../../../../platform/relaunch.ts';
import { LocalUpdateError } from '../update-error.ts';
import {
  BEFORE_ENCODED_SCRIPT,
  powershellArguments,
  powershellSingleQuoted,
  type RunScript,
} from './power-shell-script.ts';

/** On which occasion the installer runs: it shows itself only where the person waits for it. */
export type InstallerMode = 'at-quit' | 'restart' | 'at-start' | 'at-start-hidden';

/** Resolves once the installer runs; rejects where it couldn't be started. */
export type StartInstaller = (path: string, mode: InstallerMode) => Promise<void>;

/** Starts a program that outlives this one and shows its own windows. */
type StartProgram = (program: string, args: readonly string[]) => Promise<void>;

const SILENT = ['--updated', '/S'];
const THEN_OPEN = ['--updated', '--force-run'];

const WINDOWS_INSTALLER_ARGUMENTS: Readonly<Record<InstallerMode, readonly string[]>> =
  Object.freeze({
    'at-quit': SILENT,
    restart: THEN_OPEN,
    'at-start': THEN_OPEN,
    'at-start-hidden': SILENT,
  });

export function startWindowsInstaller(
  path: string,
  start: StartProgram,
  mode: Exclude<InstallerMode, 'at-start-hidden'>,
): Promise<void> {
  return start(path, WINDOWS_INSTALLER_ARGUMENTS[mode]);
}

interface HiddenInstall {
  readonly installer: string;
  /** Starts this program again, when these arguments follow. */
  readonly command: ProgramCommand;
  readonly args: readonly string[];
  readonly powershell: string;
}

/** A silent installer opens nothing: another script waits for its end and opens the program again. */
export async function startWindowsInstallerThenRelaunch(
  install: HiddenInstall,
  run: RunScript,
): Promise<void> {
  await run(powershellArguments(hiddenRelaunchScript(install)), { timeoutMs: START_TIMEOUT_MS });
}

const START_TIMEOUT_MS = 30_000;

/**
 * Ends once the installer runs. What a script starts outlives this process and has a console of its
 * own; a PowerShell started detached by this process itself has none, and may end at once.
 */
export function hiddenRelaunchScript({
  installer,
  command: [executable, ...beforeArguments],
  args,
  powershell,
}: HiddenInstall): string {
  if (!args.every(argument => RELAUNCH_ARGUMENT.test(argument))) {
    throw new LocalUpdateError('LOCAL_UPDATE_INSTALL_NOT_NOW', 'relaunch-argument');
  }
  // The script puts nothing but blanks between them, and no path holds a quotation mark.
  const line = [...beforeArguments.map(path => `"${path}"`), ...args];
  // Node itself would open a console.
  const relaunch = `${startProcess(executable, line.map(powershellSingleQuoted))} -WindowStyle Hidden`;
  const waiting = BEFORE_ENCODED_SCRIPT.map(powershellSingleQuoted);
  return `
$ErrorActionPreference = 'Stop'
$installer = ${startProcess(installer, SILENT.map(powershellSingleQuoted))} -PassThru
$ErrorActionPreference = 'SilentlyContinue'
$relaunch = "Wait-Process -Id $($installer.Id); " + ${powershellSingleQuoted(relaunch)}
$encoded = [Convert]::ToBase64String([Text.Encoding]::Unicode.GetBytes($relaunch))
${startProcess(powershell, [...waiting, '$encoded'])} -WindowStyle Hidden
exit 0
`;
}

const RELAUNCH_ARGUMENT = /^--[a-z0-9-]{1,64}$/;

/** The arguments as they stand in the script. */
function startProcess(program: string, args: readonly string[]): string {
  const list = args.length > 0 ? ` -ArgumentList ${args.join(', ')}` : '';
  return `Start-Process -FilePath ${powershellSingleQuoted(program)}${list}`;
}
