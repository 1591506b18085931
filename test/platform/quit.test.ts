/*
 * Follows a quit through the application, its pages and its windows, and checks who is asked, in
 * which order, and with which code the program ends. `running` sets up a desktop with one window
 * and writes each event into `told`, while `exits` collects the exit codes. The steps of a quit
 * are asynchronous, so the tests call `settle` before they compare. Later tests cover refusals, a
 * held stop, a lost window host and what has to happen before the program counts as ready.
 */
import { expect, test } from 'vitest';
import { testDesktop } from '../support/desktop.ts';
import { settled } from '../support/manual-clock.ts';

async function running() {
  const made = await testDesktop();
  const { application, windows } = made.desktop;
  const told: string[] = [];
  // None of the lists expected below contains 'all-windows-closed', so they also show that closing
  // windows within a quit does not raise it.
  for (const name of ['before-quit', 'will-quit', 'quit', 'all-windows-closed'] as const) {
    application.on(name, () => told.push(name));
  }
  const window = windows.create({ width: 400, height: 300 });
  window.on('close', () => told.push('close'));
  window.on('closed', () => told.push('closed'));
  await settled();
  return { ...made, application, window, told };
}

async function settle() {
  // A quit passes through several asynchronous steps, each of which may need a turn of its own.
  for (let turn = 0; turn < 10; turn += 1) await settled();
}

test.each(['the program', 'macOS'])(
  'a quit by %s asks in order: the program, each page, its window, the program again',
  async by => {
    const { application, host, told, exits } = await running();
    host.reply('page.ask-to-close', () => {
      told.push('page');
      return true;
    });
    if (by === 'macOS') host.fire('app.wants-quit', {});
    else application.quit();
    // The program's own listeners are asked within the call itself; the page is asked only in a
    // later turn.
    expect(told).toEqual(['before-quit']);
    await settle();
    expect(told).toEqual(['before-quit', 'page', 'close', 'closed', 'will-quit', 'quit']);
    expect(exits).toEqual([0]);
  },
);

test.each(['before-quit', 'page', 'close'] as const)(
  'a refusal at "%s" ends the attempt silently',
  async refusing => {
    const { application, window, host, told, exits } = await running();
    // This listener comes after the recording one, so 'before-quit' is still told; what must be
    // missing is 'will-quit'.
    if (refusing === 'before-quit') application.on('before-quit', event => event.preventDefault());
    if (refusing === 'page') host.reply('page.ask-to-close', () => false);
    if (refusing === 'close') window.on('close', event => event.preventDefault());
    application.quit();
    await settle();
    expect(told).not.toContain('will-quit');
    expect(window.isDestroyed()).toBe(false);
    expect(exits).toEqual([]);
  },
);

test('later listeners see that an earlier one refused', async () => {
  const { application } = await running();
  const seen: boolean[] = [];
  application.on('before-quit', event => event.preventDefault());
  // No settling is needed, because the listeners run in order before `quit` returns.
  application.on('before-quit', event => seen.push(event.defaultPrevented));
  application.quit();
  expect(seen).toEqual([true]);
});

test('a held will-quit lets the stop end, and the quit asked again goes through', async () => {
  const { application, told, exits } = await running();
  let isStopped = false;
  // The first round is held and asks for a second one, which `isStopped` lets pass: two
  // 'will-quit' events, one exit. `setImmediate` starts the new quit only after the current event
  // is over, and `quit` is handed over bare, so it must work without its object.
  application.on('will-quit', event => {
    if (isStopped) return;
    event.preventDefault();
    isStopped = true;
    setImmediate(application.quit);
  });
  application.quit();
  await settle();
  expect(told.filter(name => name === 'will-quit')).toHaveLength(2);
  expect(exits).toEqual([0]);
});

test('when a page holds the quit, destroying the windows and asking again ends the program once', async () => {
  const { application, window, host, told, exits } = await running();
  // The page never answers, so the first quit stays open after 'before-quit'.
  host.reply('page.ask-to-close', () => new Promise(() => {}));
  application.quit();
  await settle();
  expect(told).toEqual(['before-quit']);
  // Destroying asks nobody: 'closed' is told without 'close'. The second quit then begins anew
  // with 'before-quit' and has no page left to wait for.
  window.destroy();
  application.quit();
  await settle();
  expect(told).toEqual(['before-quit', 'closed', 'before-quit', 'will-quit', 'quit']);
  expect(exits).toEqual([0]);
});

test('exit asks nobody', async () => {
  const { application, told, exits } = await running();
  application.exit(3);
  await settle();
  expect(told).toEqual([]);
  expect(exits).toEqual([3]);
});

test('without a listener for it the last closed window ends the program', async () => {
  const { desktop, exits } = await testDesktop();
  // Uses the bare desktop, since `running` would add a listener for 'all-windows-closed'.
  desktop.windows.create({ width: 1, height: 1 }).destroy();
  await settle();
  expect(exits).toEqual([0]);
});

test('a lost window host leaves the ordered stop its time, then the program ends', async () => {
  const { application, window, host, told, exits } = await running();
  const release = application.on('will-quit', event => event.preventDefault());
  host.lose('silent');
  await settle();
  expect(window.isDestroyed()).toBe(true);
  // With its host gone the window is closed without being asked, and 'before-quit' is left out, as
  // this end cannot be refused. The held 'will-quit' still delays the exit.
  expect(told).toEqual(['closed', 'will-quit']);
  expect(exits).toEqual([]);
  release();
  application.quit();
  await settle();
  // The exit code stays 1 for the loss, although it was an ordinary `quit` that finished the stop.
  expect(exits).toEqual([1]);
});

test('the program gets ready only once all that holds it has settled', async () => {
  const { desktop, host } = await testDesktop({ ready: false });
  const { application } = desktop;
  let release = () => {};
  application.holdReady(
    new Promise<void>(resolve => {
      // A promise runs its executor at once, so `release` is already the real resolver when it is
      // called below.
      release = resolve;
    }),
  );
  // A hold that fails counts as settled too; it must neither block readiness nor make `whenReady`
  // reject.
  application.holdReady(Promise.reject(new Error('not this one')));
  const ready = application.whenReady();
  await settle();
  expect(application.isReady()).toBe(false);
  application.switches.append('host-resolver-rules', 'MAP a 127.0.0.1:1');
  release();
  await ready;
  expect(application.isReady()).toBe(true);
  expect(host.started()).toMatchObject({
    switches: { 'host-resolver-rules': expect.stringMatching(/^MAP a 127.0.0.1:1, /) },
  });
  expect(() => application.switches.append('late', '')).toThrow('before the program is ready');
});
