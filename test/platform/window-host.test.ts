/*
 * Drives the window host client against a small Node script that speaks the same protocol, one
 * JSON message per line over its pipes. `started` brings such a host up and returns it with the
 * losses it told, a manual clock and a way to change how questions are answered. The first tests
 * check that calls, answers, questions and news cross rightly; the rest let the host die, fall
 * silent, miss a deadline or never begin, and expect one fitting loss. The processes are real
 * while the clock is often manual, so some checks poll.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { HostLoss } from '../../src/platform/host.ts';
import { createWindowHost, type WindowHostOptions } from '../../src/platform/window-host.ts';
import { manualClock } from '../support/manual-clock.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

/**
 * Stands in for the window host: answers `outside.open` after asking a question of its own, and a ping
 * only once it was activated.
 */
const HOST = `
  const say = message => console.log(JSON.stringify(message));
  const lines = require('node:readline').createInterface({ input: process.stdin });
  let waiting, isActive = false;
  lines.on('line', line => {
    const message = JSON.parse(line);
    if (message.start) say({ event: 'ready', args: { notifications: message.start.name === 'Test' } });
    else if ('answer' in message) say({ re: waiting, value: message.value });
    else if (message.op === 'outside.open') {
      waiting = message.id;
      const url = message.args.url + '\\u2028ש';
      say({ ask: 1, question: 'page.navigate', args: { page: 1, url, mainFrame: true } });
    } else if (message.op === 'network.proxy') say({ re: message.id, error: 'unsupported', text: '' });
    else if (message.op === 'tray.has-place') {
      const both = [{ re: message.id, value: true }, { event: 'app.recalled', args: {} }];
      process.stdout.write(both.map(line => JSON.stringify(line) + '\\n').join(''));
    } else if (message.op === 'app.badge') process.exit(1);
    else if (message.op === 'app.activate') isActive = true;
    else if (message.op === 'ping' && isActive) say({ re: message.id, value: null });
  });
  lines.on('close', () => process.exit(0));
`;
const OPTIONS = { name: 'Test', icons: '', switches: {}, schemes: [] };

/** Takes what it is told, and shows nothing. */
const CURTAIN = [process.execPath, '-e', 'process.stdin.resume()'] as const;

async function started(clock = manualClock(), curtain: WindowHostOptions['curtain'] = CURTAIN) {
  const host = createWindowHost({ command: [process.execPath, '-e', HOST], curtain, clock });
  onTestFinished(host.end);
  const losses: HostLoss[] = [];
  host.onLost(reason => losses.push(reason));
  const ready: boolean[] = [];
  host.on('ready', ({ notifications }) => ready.push(notifications));
  // Called before the start, so it must be kept and sent once the host runs.
  const early = host.call('outside.open', { url: 'early' });
  let decide = (_url: string): boolean => true;
  // `decide` is looked up at each question, so a test can replace it after the handler was
  // registered.
  host.answer('page.navigate', ({ url }) => decide(url));
  await host.start(OPTIONS);
  return {
    host,
    losses,
    ready,
    early: await early,
    clock,
    decide: (how: typeof decide) => (decide = how),
  };
}

test('calls, answers and questions cross the pipe, those from before the start too', async () => {
  const { host, ready, early, decide } = await started();
  expect([ready, early]).toEqual([[true], true]);
  const urls: string[] = [];
  // `push` returns the new length, 1 for the first address, so this records the address and
  // answers false. The script hands that on as the answer to `outside.open`.
  decide(url => urls.push(url) > 1);
  expect(await host.call('outside.open', { url: 'a' })).toBe(false);
  // The script added U+2028, which JSON leaves unescaped. Only a newline ends a message, so this
  // separator must not split the line.
  expect(urls).toEqual(['a\u2028ש']);
  await expect(host.call('network.proxy', { url: 'a' })).rejects.toMatchObject({
    code: 'unsupported',
  });
});

test('an answer is read before the news that came with it', async () => {
  const { host } = await started();
  const read: string[] = [];
  host.on('app.recalled', () => read.push('news'));
  // The script writes the answer and the news in one go. The news has to be held back until the
  // code awaiting the answer has gone on; otherwise 'news' would be read first.
  await host.call('tray.has-place', {});
  read.push('answer');
  await expect.poll(() => read).toEqual(['answer', 'news']);
});

test('a question that fails on this side gets its safe answer', async () => {
  const { host, decide } = await started();
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => told.mockRestore());
  // A handler that throws must still send an answer, or the host would wait for it. For
  // `page.navigate` that answer is false, and the fault is logged once.
  decide(() => {
    throw new Error('fault');
  });
  expect(await host.call('outside.open', { url: 'a' })).toBe(false);
  expect(told).toHaveBeenCalledOnce();
});

test('a host that dies is told once, and nobody waits for it', async () => {
  const { host, losses } = await started();
  // The script ignores a ping until it is activated, so this call is still open when `app.badge`
  // makes the process exit. Calls open at that moment and calls made later are both rejected as
  // 'lost', while the loss itself is told once.
  const waiting = host.call('ping', {});
  host.tell('app.badge', { count: 1 });
  await expect(waiting).rejects.toMatchObject({ code: 'lost' });
  await expect(host.call('ping', {})).rejects.toMatchObject({ code: 'lost' });
  expect(losses).toEqual(['ended']);
});

test('a host that lives and does not answer is told as silent', async () => {
  const { losses, clock } = await started();
  // This host was never activated, so it leaves pings unanswered. Fifteen seconds of that are
  // borne; by twenty it counts as silent.
  await clock.advance(15_000);
  expect(losses).toEqual([]);
  await clock.advance(5_000);
  expect(losses).toEqual(['silent']);
});

test('a host that has to answer by a certain time is told as overdue, unless it does', async () => {
  const { host, losses, clock } = await started();
  // The deadline is exact: nothing at 2999 ms, 'overdue' at 3000.
  host.mustAnswer(3000);
  await clock.advance(2999);
  expect(losses).toEqual([]);
  await clock.advance(1);
  expect(losses).toEqual(['overdue']);

  const quick = await started();
  // Once activated the script answers pings, and an answer within the time lifts the deadline.
  quick.host.tell('app.activate', {});
  quick.host.mustAnswer(3000);
  await quick.host.call('ping', {});
  await quick.clock.advance(3000);
  expect(quick.losses).toEqual([]);
});

test('a curtain that broke is ready again for the next window', async () => {
  const starts = join(await temporaryFolder(), 'starts');
  // This curtain notes its start with a '1' and ends at once, so '11' proves that it was started a
  // second time.
  const broken = `require('node:fs').appendFileSync(${JSON.stringify(starts)}, '1')`;
  const { host, clock } = await started(manualClock(), [process.execPath, '-e', broken]);
  // Lets the script answer pings; otherwise the clock, moved on by each poll, could have the host
  // declared silent.
  host.tell('app.activate', {});
  const startsOnceAskedFor = async () => {
    host.prepareToVacate();
    await clock.advance(1000);
    // The flag `a+` creates the file if it is missing, so a read before the first start gives an
    // empty text and does not throw.
    return readFileSync(starts, { encoding: 'utf8', flag: 'a+' });
  };
  await expect.poll(startsOnceAskedFor).toMatch('11');
});

test('an end that was wanted is no loss', async () => {
  const { host, losses } = await started();
  host.end();
  // Waits in real time, because the process needs a moment to end and a wrong loss would only be
  // told then.
  await new Promise(resolve => setTimeout(resolve, 200));
  expect(losses).toEqual([]);
});

// How the process fails decides the reason: a command that cannot be started, exit code 3, or
// another early end such as code 1.
test.each<readonly [loss: HostLoss, command: WindowHostOptions['command']]>([
  ['without-python', ['/no/such/program']],
  ['without-packages', [process.execPath, '-e', 'process.exit(3)']],
  ['unbegun', [process.execPath, '-e', 'process.exit(1)']],
])('a host that cannot begin says so to whoever starts it: %s', async (loss, command) => {
  const host = createWindowHost({ command, curtain: CURTAIN });
  onTestFinished(host.end);
  host.prepare();
  // By then it has ended, and nobody has asked for a window yet.
  await expect(host.call('ping', {})).rejects.toMatchObject({ code: 'lost' });
  const losses: HostLoss[] = [];
  host.onLost(reason => losses.push(reason));
  // The loss happened before anyone listened. It is kept until `start` is called, which rejects
  // and tells the reason exactly once.
  await expect(host.start(OPTIONS)).rejects.toMatchObject({ code: 'lost' });
  expect(losses).toEqual([loss]);
});

test('a host that lives and never begins is given up', async () => {
  const clock = manualClock();
  // The curtain's command serves as a host that reads its input and never says 'ready'.
  const host = createWindowHost({ command: CURTAIN, curtain: CURTAIN, clock });
  const losses: HostLoss[] = [];
  host.onLost(reason => losses.push(reason));
  // The catch is attached before the clock moves, so the rejection is never unhandled, and
  // `started` becomes the error's code.
  const started = host.start(OPTIONS).catch(({ code }) => code);
  await clock.advance(600_000);
  expect([await started, losses]).toEqual(['lost', ['overdue']]);
});
