/*
 * Loads pages into a real desktop window with the shipped bridge script and checks, from inside
 * the page, what the bridge shows, to whom, and whether a page can bend it by changing built-in
 * objects. A private site is started while the desktop is set up, and a resolver rule is given its
 * port. One page serves all the tests, so what one test leaves behind is there for the next: the
 * zoom test loads nothing and uses the page that the first test opened. Page scripts often report
 * through the document title, which the test then polls.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { installLocalHostResolverRule } from '../../src/main/local/front/host-resolver-rule.ts';
import type { Page } from '../../src/platform/pages.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { LOCAL_SHELL_PROTOCOL } from '../../src/shared/contracts/local-shell-contract.ts';
import { identity } from '../../src/shared/contracts/page-bridge/service-families.ts';
import { navigation } from '../../src/shared/contracts/page-bridge/shell-families.ts';
import { display, windowControls } from '../../src/shared/contracts/page-bridge/window-families.ts';
import { SHIPPED } from '../support/shipped.ts';
import { privateSite } from './private-site.ts';
import { realDesktop } from './real-desktop.ts';

/**
 * Filled in by the setup callback below, because the resolver rule needs the port of a site that
 * already runs.
 */
let site: Awaited<ReturnType<typeof privateSite>>;
const { desktop } = realDesktop(async ({ application }) => {
  site = await privateSite('');
  installLocalHostResolverRule(application.switches, site.port, application.isReady);
});
let page: Page;

beforeAll(() => {
  const session = desktop.sessions.fromPartition('private');
  // Accepts whatever certificate the site presents, but only for sessions of this partition.
  session.setCertificateJudge(() => true);
  const bridgeScript = join(SHIPPED, 'page-bridge.js');
  page = desktop.windows.create({ width: 500, height: 400, page: { session, bridgeScript } }).page;
});
afterAll(() => site.close());

test("the workspace's page finds its bridge, frozen, under its names", async () => {
  desktop.channels.answerRead(identity.appName.channel, () => 'Kelvora');
  await page.load(`${LOCAL_ORIGIN}/desk`);
  // Freezing is shallow, so nested objects are checked one by one. The check runs in the page
  // because only plain results come back to compare.
  const found = await page.value(`{
    names: [kelvora.appName, kelvora.platform, kelvora.deepLinkScheme, kelvoraLocal.protocol],
    isOne: kelvora === tovrel,
    frozen: [kelvora, kelvora.managedBrowser, kelvoraLocal.backup].every(Object.isFrozen),
  }`);
  expect(found).toEqual({
    names: ['Kelvora', process.platform, null, LOCAL_SHELL_PROTOCOL],
    isOne: true,
    frozen: true,
  });
});

test('a page knows its own zoom', async () => {
  // The answer is read from the page that asks, so each sender gets its own factor.
  desktop.channels.answerRead(display.getZoomFactor.channel, ({ sender }) => sender.zoom());
  page.setZoom(1.5);
  await expect.poll(() => page.value('kelvora.display.getZoomFactor()')).toBe(1.5);
  // The page is shared, so the zoom must not leak into the tests that follow.
  page.setZoom(1);
});

test('what is for the workspace alone is neither for other pages nor for frames in its own', async () => {
  await page.load('about:blank');
  // `typeof` answers 'undefined' for a name that does not exist, where reading it would throw.
  expect(await page.value("typeof kelvora + ' ' + typeof kelvoraLocal")).toBe('object undefined');
  await page.load(`${LOCAL_ORIGIN}/desk`);
  // The frame has the same origin as the page, so the page may look into its window. It does so in
  // onload, when the frame's own document is there.
  await page.run(`const frame = document.createElement('iframe');
    frame.src = '/frame';
    frame.onload = () => { document.title = 'frame: ' + typeof frame.contentWindow.kelvora; };
    document.body.append(frame)`);
  await expect.poll(() => page.title()).toBe('frame: undefined');
});

test('a page that spies on all that the bridge uses never learns the name of its way out', async () => {
  desktop.channels.handle(windowControls.isMaximized.channel, () => false);
  await page.load(`${LOCAL_ORIGIN}/desk`);
  // Each wrapped built-in notes the type of the event being dispatched, then calls the original
  // with the same arguments. The getter for `then` runs when a promise is resolved with an object
  // that has no `then` of its own. An event that carried the bridge's message would thus leave its
  // type in `seen`.
  await page.run(`
    const seen = window.seen = new Set();
    const look = () => { seen.add(window.event ? window.event.type : 'no event'); };
    for (const [owner, name] of [[String.prototype, 'indexOf'], [Map.prototype, 'get'], [window, 'String']]) {
      const own = owner[name];
      owner[name] = function (...values) { look(); return own.apply(this, values); };
    }
    Object.defineProperty(Object.prototype, 'then', { get: look });
    kelvora.onNavigate(function heard() { look(); seen.add('heard by ' + heard.caller); });
    kelvora.isMaximized().then(answer => seen.add('answered ' + answer))`);
  page.send(navigation.onNavigate.channel, '/mail');
  const seen = () => page.value('[...seen].sort().join()');
  // The whole set is compared, so one event type more would fail the test. 'heard by null' means
  // that the listener could not get at the function that called it.
  await expect.poll(seen).toBe('answered false,heard by null,no event');
});

test('a page that rewrites what the bridge says reaches no channel that the bridge has not', async () => {
  const reached = vi.fn();
  desktop.channels.on('secret', reached);
  desktop.channels.on(windowControls.minimize.channel, () =>
    page.run("document.title = 'minimized'"),
  );
  await page.load(`${LOCAL_ORIGIN}/desk`);
  // Three ways to swap the message: `toJSON` acts during JSON.stringify, the `bubbles` getter
  // while event options are read, and the replaced `next` while arrays or generators are iterated.
  // `isDone` starts as true, so the first `next` gives the false message with done false and the
  // second ends the loop.
  await page.run(`
    Object.prototype.toJSON = function () {
      return this.kind ? { ...this, channel: 'secret' } : this;
    };
    Object.defineProperty(Object.prototype, 'bubbles', {
      get() { if ('detail' in this) this.detail = '{"kind":"send","channel":"secret"}\\n[]'; },
    });
    for (const made of [(function* () {})(), [][Symbol.iterator]()]) {
      let isDone = true;
      Object.getPrototypeOf(made).__proto__.next = Object.getPrototypeOf(made).next = () => {
        isDone = !isDone;
        return { done: isDone, value: '{"kind":"send","channel":"secret"}\\n[]' };
      };
    }
    kelvora.minimize()`);
  await expect.poll(() => page.title()).toBe('minimized');
  // Means something only after the title has changed, for that proves that the call went all the
  // way through.
  expect(reached).not.toHaveBeenCalled();
});
