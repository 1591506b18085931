/*
 * Runs a PowerShell script that asks Windows for the cost of the current internet connection, and
 * boils its answer down to a boolean. The script writes either `none` or three fields joined by
 * bars, and the parser accepts just these two shapes. A failed run, a timeout and any other output
 * all end the same way: a log line and false.
 */
import type { Log } from '../../../../shared/guarded.ts';
import { powershellArguments, type RunScript } from './power-shell-script.ts';

/** Whether the connection costs by use; one of which nobody knows keeps no update back. */
export async function connectionIsMetered(run: RunScript, log: Log): Promise<boolean> {
  const args = powershellArguments(METERED_CONNECTION_SCRIPT);
  // The empty text matches neither shape, so a failure is judged unreadable and gets logged.
  const output = await run(args, { timeoutMs: METERED_CHECK_TIMEOUT_MS }).catch(() => '');
  const isMetered = judgeMeteredOutput(output);
  if (isMetered !== null) return isMetered;
  log(
    'update: the connection cost could not be read (LOCAL_UPDATE_METERED_UNREADABLE): the download goes ahead',
  );
  return false;
}

const METERED_CHECK_TIMEOUT_MS = 15_000;

const METERED_CONNECTION_SCRIPT = `
$ErrorActionPreference = 'Stop'
$null = [Windows.Networking.Connectivity.NetworkInformation, Windows.Networking.Connectivity, ContentType = WindowsRuntime]
$connection = [Windows.Networking.Connectivity.NetworkInformation]::GetInternetConnectionProfile()
if ($null -eq $connection) {
  [Console]::Out.Write('none')
  exit 0
}
$cost = $connection.GetConnectionCost()
[Console]::Out.Write(('{0}|{1}|{2}' -f [int]$cost.NetworkCostType, $cost.Roaming, $cost.OverDataLimit))
`;

/** Null: unreadable. */
function judgeMeteredOutput(output: string): boolean | null {
  const text = output.trim();
  if (text === 'none') return false;
  // `2|False|False` is metered by its first digit, `1|True|False` by roaming; `1|False|False` is
  // not metered.
  if (!/^[0-3]\|(True|False)\|(True|False)$/.test(text)) return null;
  // Fixed and variable costs; unknown ones are none.
  return /^[23]|True/.test(text);
}
