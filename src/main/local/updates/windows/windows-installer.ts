import { LocalUpdateError } from '../update-error.ts';
import { powershellArguments, powershellSingleQuoted } from './power-shell-script.ts';

/** On which occasion the installer runs: it shows itself only where the person waits for it. */
export type InstallerMode = 'at-quit' | 'restart' | 'at-start' | 'at-start-hidden';

/** Resolves once the installer runs; rejects where it couldn't be started. */
export type StartInstaller = (path: string, mode: InstallerMode) => Promise<void>;

/** Starts a program that outlives this one and shows its own windows. */
export type StartProgram = (program: string, args: readonly string[]) => Promise<void>;

const SILENT = ['--updated', '/S'];
const THEN_OPEN = ['--updated', '--force-run'];

export const WINDOWS_INSTALLER_ARGUMENTS: Readonly<Record<InstallerMode, readonly string[]>> =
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

export interface HiddenInstall {
  readonly installer: string;
  /** This program, which opens again with these arguments. */
  readonly executable: string;
  readonly args: readonly string[];
  readonly powershell: string;
}

/** A silent installer opens nothing: a script waits for its end and opens the program again. */
export async function startWindowsInstallerThenRelaunch(
  { installer, executable, args, powershell }: HiddenInstall,
  start: StartProgram,
): Promise<void> {
  await start(powershell, powershellArguments(hiddenRelaunchScript(installer, executable, args)));
}

export function hiddenRelaunchScript(
  installer: string,
  executable: string,
  args: readonly string[],
): string {
  if (!args.every(argument => RELAUNCH_ARGUMENT.test(argument))) {
    throw new LocalUpdateError('LOCAL_UPDATE_INSTALL_NOT_NOW', 'relaunch-argument');
  }
  return [
    "$ErrorActionPreference = 'Stop'",
    'try {',
    `  $installer = Start-Process -PassThru ${target(installer, SILENT)}`,
    '  $installer.WaitForExit()',
    '} finally {',
    // Also where the installer couldn't start: the person's program must be there.
    `  Start-Process ${target(executable, args)}`,
    '}',
  ].join('\n');
}

const RELAUNCH_ARGUMENT = /^--[a-z0-9-]{1,64}$/;

function target(program: string, args: readonly string[]): string {
  const list = args.map(powershellSingleQuoted).join(', ');
  return `-FilePath ${powershellSingleQuoted(program)}${list && ` -ArgumentList ${list}`}`;
}
