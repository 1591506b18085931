import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { onTestFinished } from 'vitest';
import { lacking } from './lacking.ts';

/** A session of its own with an unlocked key ring, as after a person has signed in; it ends with its bus. */
export async function signIn(home: string) {
  const env = { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home };
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=1'], {
    env,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  onTestFinished(() => void bus.kill());
  const [address] = await once(bus.stdout, 'data');
  process.env.DBUS_SESSION_BUS_ADDRESS = String(address).trim();
  execFileSync('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    env: { ...env, DBUS_SESSION_BUS_ADDRESS: process.env.DBUS_SESSION_BUS_ADDRESS },
    input: 'password',
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  return bus;
}

/** Programs without which nobody can sign in here. */
export const lacks = lacking('dbus-daemon', 'gnome-keyring-daemon');
