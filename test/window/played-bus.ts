import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { WINDOW_HOST } from './real-desktop.ts';

/**
 * A bus for whoever looks for one from now on, with a Python file beside this one that plays services
 * there; `hear` is told what that says.
 */
export async function startBus(
  file: string,
  hear: (lines: string) => void,
  wanted = 'unix:tmpdir=/tmp',
) {
  const daemon = spawn(
    'dbus-daemon',
    ['--session', '--nofork', '--print-address=1', `--address=${wanted}`],
    { stdio: ['ignore', 'pipe', 'ignore'] },
  );
  const [line] = await once(daemon.stdout, 'data');
  const [address = ''] = String(line).trim().split(',');
  process.env.DBUS_SESSION_BUS_ADDRESS = process.env.DBUS_SYSTEM_BUS_ADDRESS = address;
  const [python] = WINDOW_HOST.command;
  const services = spawn(python, [join(import.meta.dirname, file)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  services.stdout.on('data', lines => hear(String(lines)));
  await once(services.stdout, 'data');
  return {
    address,
    services,
    end() {
      // Also where it stands still.
      services.kill('SIGKILL');
      daemon.kill();
    },
  };
}
