/*
 * Checks an Office address and hands it to the computer to open. The caller learns at once whether
 * the address passed the check. The handover itself goes on afterwards and settles `completion`.
 * Windows starts it through PowerShell, macOS through `open`, and any other platform through the
 * desktop's outside door. However a handover fails, `completion` rejects with the same
 * OFFICE_URI_LAUNCH_FAILED.
 */
import type { Log } from '../../shared/guarded.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import type { OfficeLauncher } from '../page-gate/doors/program-launches.ts';
import { windowsPowerShellPath } from '../utils/power-shell.ts';
import { validateOfficeUri } from './office-address.ts';

const OFFICE_LAUNCH_TIMEOUT_MS = 20_000;
/** Nobody waits, so that a slow Office program may take its time. */
const OFFICE_FIRE_AND_FORGET_TIMEOUT_MS = 120_000;
/** The address never stands on a command line, where it could become a command. */
const OFFICE_POWERSHELL_COMMAND = 'Start-Process -FilePath $env:VIMRA_OFFICE_URI';

/** Checks the address, and knows nothing of the lock: whoever composes it puts the gate before it. */
export function createOfficeLauncher({
  desktop: { application, outside, programs, variable },
  log = console.error,
}: {
  readonly desktop: Pick<PageDesktop, 'application' | 'outside' | 'programs' | 'variable'>;
  readonly log?: Log | undefined;
}): OfficeLauncher {
  const { platform } = application;

  // Being async, it turns even a throw while the PowerShell path is worked out into a rejection,
  // which the catch in `launchOfficeUri` handles.
  async function handOver(uri: string, limitMs: number): Promise<void> {
    if (platform === 'win32') {
      const powerShell = windowsPowerShellPath(variable('SystemRoot'));
      const args = ['-NoProfile', '-NonInteractive', '-Command', OFFICE_POWERSHELL_COMMAND];
      // The variable's name must match the one that OFFICE_POWERSHELL_COMMAND reads.
      await run(powerShell, args, { limitMs, env: { VIMRA_OFFICE_URI: uri } });
    } else if (platform === 'darwin') await run('/usr/bin/open', [uri], { limitMs });
    else await outside.openAddress(uri);
  }

  async function run(...asked: Parameters<typeof programs.run>) {
    const { code, wasLate } = await programs.run(...asked);
    // Lateness is only logged; the exit code alone decides, so a late run that ends with 0 still
    // counts as done.
    if (wasLate) log(`[office-uri] ${platform} handoff timed out`);
    if (code !== 0) throw new Error('The program did not end well.');
  }

  const launcher: OfficeLauncher = {
    launchOfficeUri(address, { timeoutMs = OFFICE_LAUNCH_TIMEOUT_MS } = {}) {
      const checked = validateOfficeUri(address);
      if (!checked.ok) {
        log(`[office-uri] refused Office URI (${checked.reason})`);
        return { accepted: false, reason: checked.reason };
      }
      const completion = handOver(checked.uri, timeoutMs).catch(() => {
        log(`[office-uri] ${platform} handoff failed`);
        throw new Error('OFFICE_URI_LAUNCH_FAILED');
      });
      return { accepted: true, completion };
    },
    launchOfficeUriFireAndForget(address, onFailed = () => {}) {
      const timeoutMs = OFFICE_FIRE_AND_FORGET_TIMEOUT_MS;
      const launch = launcher.launchOfficeUri(address, { timeoutMs });
      // The catch keeps a failed handover from becoming an unhandled rejection. A refused address
      // does not reach `onFailed`: the caller sees only false.
      if (launch.accepted) launch.completion.catch(onFailed);
      return launch.accepted;
    },
  };
  return Object.freeze(launcher);
}
