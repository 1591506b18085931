/*
 * Checks what the program hears from the desktop's services and asks of them, against played
 * services on a bus of their own. A test has a service send a signal through `announce` and waits
 * for the program's event; the other way round, what the services did arrives as lines in `done`.
 * The tests share one desktop, `bus` and `done`, which grows until a test empties it, so a test
 * that waits for a line seen before has to empty it first.
 */
import { execFileSync } from 'node:child_process';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { startBus } from './played-bus.ts';
import { playedHost, realDesktop } from './real-desktop.ts';

/** The window host, whose windows stand still for as many seconds as the program's icon shows. */
const STALLING = `
import runpy, sys, time
sys.path.insert(0, sys.argv[1])
import wire
from windows import mac
wire.operation("app.badge")(lambda count: time.sleep(count))
runpy.run_path(sys.argv[1] + "/main.py", run_name="__main__")`;

let bus: Awaited<ReturnType<typeof startBus>>;
/** What the services did for the program, a line each. */
let done = '';
const { desktop } = realDesktop(() => startServices(), undefined, undefined, playedHost(STALLING));
// It hears what they say once it has asked them to wait with a sleep.
beforeAll(() => vi.waitUntil(() => done.includes('sleep held'), { timeout: 60_000 }));
afterAll(() => bus.end());

const LOGIN = 'org.freedesktop.login1';

test.each([
  ['lock-screen', `${LOGIN}.Session.Lock`, []],
  ['unlock-screen', `${LOGIN}.Session.Unlock`, []],
  ['lock-screen', 'org.freedesktop.ScreenSaver.ActiveChanged', ['boolean:true']],
  ['suspend', `${LOGIN}.Manager.PrepareForSleep`, ['boolean:true']],
  ['resume', `${LOGIN}.Manager.PrepareForSleep`, ['boolean:false']],
  ['shutdown', `${LOGIN}.Manager.PrepareForShutdown`, ['boolean:true']],
] as const)('%s is told when the computer says %s', async (event, signal, values) => {
  // The listener is there before the signal goes out, since an event told earlier would be missed.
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
  // The window host now sleeps for three seconds, and the clipboard read waits behind that. A lock
  // that had to pass through the same queue would come after `moves`.
  desktop.application.setBadge(3);
  const moves = desktop.clipboard.read();
  announce(`${LOGIN}.Session.Lock`);
  await moves.then(() => order.push('moves'));
  expect(order).toEqual(['locked', 'moves']);
});

test('only the service itself is believed that the person locked the screen', async () => {
  const told: string[] = [];
  desktop.presence.on('lock-screen', () => told.push('locked'));
  desktop.presence.on('unlock-screen', () => told.push('unlocked'));
  // This lock does come from the service, but for another path than the one `announce` uses by
  // default, and it must not be told either.
  announce(`${LOGIN}.Session.Lock`, [], '/session/of/dana');
  const forged = ['--type=signal', '/any/path', `${LOGIN}.Session.Lock`];
  const bus = 'org.freedesktop.DBus';
  const names = send([`--dest=${bus}`, '--print-reply', '/', `${bus}.ListNames`]);
  // A signal addressed to a connection's unique name, such as `:1.4`, reaches it without a
  // subscription, so each name on the bus gets one before the broadcast below.
  for (const [name] of names.matchAll(/:[\d.]+/g)) send([`--dest=${name}`, ...forged]);
  send(forged);
  // The real unlock comes last as a marker: a lock believed before it would already stand in
  // `told`, and the list could no longer become just `unlocked`.
  announce(`${LOGIN}.Session.Unlock`);
  await expect.poll(() => told).toEqual(['unlocked']);
});

test('a notification tells what the person did with it', async () => {
  expect(desktop.notifications.supported()).toBe(true);
  const told: unknown[] = [];
  const notice = desktop.notifications.create({
    title: 'Dana\ud83d\0',
    body: 'Hello',
    buttons: ['Later'],
    replyPlaceholder: 'Answer',
  });
  notice.on('click', () => told.push('click'));
  notice.on('action', index => told.push(index));
  notice.on('reply', text => told.push(text));
  notice.on('close', () => told.push('close'));
  notice.show();
  // The lone half of a surrogate pair and the null character each come back as U+FFFD; 0 is the
  // index of the button `Later`.
  await expect.poll(() => told).toEqual(['click', 0, 'Dana\ufffd\ufffd, Answer', 'close']);
});

test('a file is shown by the program that the desktop has for files', async () => {
  await desktop.outside.showInFolder('/tmp/גיבוי 1.pdf');
  await expect.poll(() => done).toContain(`shown ${pathToFileURL('/tmp/גיבוי 1.pdf').href}\n`);
});

test.each(['computer', 'display'] as const)('the %s is kept awake until let go', async what => {
  const release = desktop.presence.keepAwake(what);
  await expect.poll(() => done).toContain(`${what} held\n`);
  expect(done).not.toContain(`${what} released`);
  release();
  await expect.poll(() => done).toContain(`${what} released\n`);
});

test('the windows go on while the services of the desktop stand still', async () => {
  // This runs also when the test fails; otherwise the services would stay stopped for the tests
  // after it.
  onTestFinished(() => void bus.services.kill('SIGCONT'));
  const order: string[] = [];
  const comes = (what: string, answer: Promise<boolean>) =>
    answer.then(is => order.push(`${what}: ${is}`));
  const withdrawn = desktop.notifications.create({ title: 'Stop', body: '' });
  const answers = [comes('withdrawn notice', withdrawn.show())];
  await expect.poll(() => done).toContain('stopped');
  const notice = desktop.notifications.create({ title: 'Dana', body: '', timeoutType: 'never' });
  answers.push(comes('notice', notice.show()), comes('place', desktop.trays.hasPlace()));
  desktop.trays.create({ parts: [] }, 'Kelvora');
  // An earlier test left `display released` in here, which would satisfy the wait at the end too
  // soon.
  done = '';
  desktop.presence.keepAwake('display')();
  withdrawn.close();
  await desktop.clipboard.read();
  order.push('windows');
  bus.services.kill('SIGCONT');
  await Promise.all(answers);
  // These two came before SIGCONT: closing the withdrawn notice settled its `show` with false, and
  // the clipboard was read without the services. The other two answers may follow in either order.
  expect(order.slice(0, 2)).toEqual(['withdrawn notice: false', 'windows']);
  expect(order).toEqual(expect.arrayContaining(['notice: true', 'place: true']));
  for (const end of ['notice closed', 'display released', 'icon taken']) {
    await expect.poll(() => done).toContain(end);
  }
});

test('the computer sleeps only once there was time to lock', async () => {
  // `done` is taken as it stands when the listener runs. Empty means that the hold on sleep was
  // not yet reported as released, so the listener had its turn first.
  const doneAtSleep = new Promise(resolve => desktop.presence.on('suspend', () => resolve(done)));
  done = '';
  announce(`${LOGIN}.Manager.PrepareForSleep`, ['boolean:true']);
  expect(await doneAtSleep).toBe('');
  await expect.poll(() => done).toBe('sleep released\n');
  announce(`${LOGIN}.Manager.PrepareForSleep`, ['boolean:false']);
  await expect.poll(() => done).toBe('sleep released\nsleep held\n');
});

test('a bus that ends takes its notifications along, and the next one tells of a lock', async () => {
  const notice = desktop.notifications.create({ title: 'Dana', body: '', timeoutType: 'never' });
  const closed = new Promise<void>(resolve => notice.on('close', resolve));
  notice.show();
  await expect.poll(() => done).toContain('notice stays');
  bus.end();
  await closed;
  // The new bus listens at the old address, where the program can find it again.
  await startServices(bus.address);
  let locks = 0;
  desktop.presence.on('lock-screen', () => {
    locks += 1;
  });
  // The program may not have joined the new bus when the first lock goes out, so each round of the
  // poll sends another, and the count may end above one.
  const lock = () => {
    announce(`${LOGIN}.Session.Lock`);
    return locks;
  };
  await expect.poll(lock).toBeGreaterThan(0);
});

async function startServices(address?: string) {
  const hear = (lines: string) => {
    done += lines;
  };
  bus = await startBus('desktop-services.py', hear, address);
}

/** Lets the service that a signal belongs to send it. */
function announce(signal: string, values: readonly string[] = [], path = '/any/path') {
  // `org.freedesktop.login1.Session.Lock` gives `org.freedesktop.login1`. The signal's name is
  // then called as a method of that service, and `--print-reply` waits for its answer, so one
  // announcement is taken before the next is sent.
  const [service] = /^org\.\w+\.\w+/.exec(signal) ?? [];
  send([`--dest=${service}`, '--print-reply', path, signal, ...values]);
}

function send(words: readonly string[]) {
  return execFileSync('dbus-send', [`--bus=${bus.address}`, ...words], { encoding: 'utf8' });
}
