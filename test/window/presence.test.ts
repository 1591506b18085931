import {
  type ChildProcess,
  type ChildProcessByStdio,
  execFileSync,
  spawn,
} from 'node:child_process';
import { once } from 'node:events';
import { dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { pathToFileURL } from 'node:url';
import { afterAll, expect, test } from 'vitest';
import { realDesktop, WINDOW_HOST } from './real-desktop.ts';

/** The window host, whose windows stand still for as many seconds as the program's icon shows. */
const STALLING = `
import runpy, sys, time
sys.path.insert(0, sys.argv[1])
import surroundings, wire
wire.operation("app.badge")(lambda count: time.sleep(count))
runpy.run_path(sys.argv[1] + "/main.py", run_name="__main__")`;
const [python, main = ''] = WINDOW_HOST.command;

let bus: ChildProcess;
let services: ChildProcessByStdio<null, Readable, null>;
let address = '';
const { desktop } = realDesktop(
  async () => {
    const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=1']);
    const [line] = await once(daemon.stdout, 'data');
    bus = daemon;
    address = String(line).trim();
    process.env.DBUS_SESSION_BUS_ADDRESS = process.env.DBUS_SYSTEM_BUS_ADDRESS = address;
    services = spawn(python, [join(import.meta.dirname, 'desktop-services.py')], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(services.stdout, 'data');
  },
  undefined,
  undefined,
  [python, '-c', STALLING, dirname(main)],
);
afterAll(() => {
  services.kill();
  bus.kill();
});

const LOGIN = 'org.freedesktop.login1';

test.each([
  ['lock-screen', `${LOGIN}.Session.Lock`, []],
  ['unlock-screen', `${LOGIN}.Session.Unlock`, []],
  ['lock-screen', 'org.gnome.ScreenSaver.ActiveChanged', ['boolean:true']],
  ['suspend', `${LOGIN}.Manager.PrepareForSleep`, ['boolean:true']],
  ['resume', `${LOGIN}.Manager.PrepareForSleep`, ['boolean:false']],
  ['shutdown', `${LOGIN}.Manager.PrepareForShutdown`, ['boolean:true']],
] as const)('%s is told when the computer says %s', async (event, signal, values) => {
  const told = new Promise<void>(resolve => desktop.presence.on(event, resolve));
  announce(signal, values);
  await told;
  expect(desktop.presence.idleSeconds()).toBeGreaterThanOrEqual(0);
});

test('every lock is told, since some lockers never announce an unlock', async () => {
  let locks = 0;
  desktop.presence.on('lock-screen', () => {
    locks += 1;
  });
  announce(`${LOGIN}.Session.Lock`);
  announce(`${LOGIN}.Session.Lock`);
  await expect.poll(() => locks).toBe(2);
});

test('a lock is told while the windows stand still', async () => {
  const order: string[] = [];
  desktop.presence.on('lock-screen', () => order.push('locked'));
  desktop.application.setBadge(3);
  const moves = desktop.clipboard.read();
  announce(`${LOGIN}.Session.Lock`);
  await moves.then(() => order.push('moves'));
  expect(order).toEqual(['locked', 'moves']);
});

test('a notification tells what the person did with it', async () => {
  expect(desktop.notifications.supported()).toBe(true);
  const told: unknown[] = [];
  const notice = desktop.notifications.create({
    title: 'Dana',
    body: 'Hello',
    buttons: ['Later'],
    replyPlaceholder: 'Answer',
  });
  notice.on('click', () => told.push('click'));
  notice.on('action', index => told.push(index));
  notice.on('reply', text => told.push(text));
  notice.on('close', () => told.push('close'));
  notice.show();
  await expect.poll(() => told).toEqual(['click', 0, 'Dana, Answer', 'close']);
});

test('a file is shown by the program that the desktop has for files', async () => {
  const shown = once(services.stdout, 'data');
  await desktop.outside.showInFolder('/tmp/גיבוי 1.pdf');
  expect(String(await shown).trim()).toBe(pathToFileURL('/tmp/גיבוי 1.pdf').href);
});

function announce(signal: string, values: readonly string[] = []) {
  const to = [`--bus=${address}`, '--type=signal', '/org/freedesktop/login1'];
  execFileSync('dbus-send', [...to, signal, ...values]);
}
