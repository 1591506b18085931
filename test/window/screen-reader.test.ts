import { execFileSync } from 'node:child_process';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { WINDOW_VIEW_CHANNEL } from '../../src/shared/contracts/local-window-contract.ts';
import { safely } from '../../src/shared/guarded.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { exampleViews } from '../support/window-views.ts';
import { keyboardIn } from './page-acts.ts';
import { startBus } from './played-bus.ts';
import { portOf } from './port-of.ts';
import { realDesktop } from './real-desktop.ts';

let said = '';
let address = '';
let endBus = () => {};
const { desktop, xdotool } = realDesktop(async ({ channels }) => {
  channels.handle(WINDOW_VIEW_CHANNEL, () => exampleViews('en').locked);
  const bus = await startBus('screen-reader.py', lines => {
    said += lines;
  });
  endBus = bus.end;
  address = bus.address;
});
afterAll(() => endBus());

test('a screen reader is told of the field for the PIN, and not of its caret first', async () => {
  // Qt knows of it before there is a page, as on a person's computer.
  await expect.poll(() => said).toMatch(/^program /m);
  const window = desktop.windows.create({
    width: 600,
    height: 500,
    page: { bridgeScript: SHIPPED_LAYOUT.windowBridgeScript },
  });
  await window.page.loadFile(join(SHIPPED_LAYOUT.windowsDirectory, 'local-window.html'));
  await keyboardIn(window);
  await expect.poll(() => said.split('\n').find(name => name.endsWith('PIN'))).toBe('PIN');

  // As below the card of a lock.
  const told = toldWindows();
  window.hide();
  await expect.poll(toldWindows).toBe(0);
  window.show();
  await expect.poll(toldWindows).toBe(told);
  window.destroy();
});

test('a screen reader is told of a field of an outside page, and not of its caret first', async () => {
  const window = desktop.windows.create({ width: 600, height: 500 });
  await window.page.load('data:text/html,<input aria-label="Street">');
  await keyboardIn(window);
  await window.page.run(`document.querySelector('input').focus()`);
  await expect.poll(() => said.split('\n').find(name => name.endsWith('Street'))).toBe('Street');
  window.destroy();
});

test('a screen reader can go on reading after a page has crashed', async () => {
  const window = desktop.windows.create({ width: 600, height: 500 });
  await window.page.load('data:text/html,<title>page</title><button>Search</button>');
  await expect.poll(readEverything).toContain('Search');
  window.page.endProcess();
  await expect.poll(window.page.isCrashed).toBe(true);
  expect(readEverything()).not.toContain('Search');
  await window.page.load('data:text/html,<title>next</title><button>Found</button>');
  await expect.poll(readEverything).toContain('Found');
  window.destroy();
});

test('the attribute aria-owns is removed from pages, because it can crash Chromium', async () => {
  const page = '<p aria-owns="a"></p><p id="a"></p><div></div>';
  const server = createServer((_, response) => {
    response.writeHead(200, { 'content-type': 'text/html' }).end(page);
  });
  onTestFinished(() => void server.close());
  const window = desktop.windows.create({ width: 600, height: 500 });
  onTestFinished(() => window.destroy());
  await window.page.load(`http://127.0.0.1:${await portOf(server)}/`);
  await window.page.run(`shadow = document.querySelector('div').attachShadow({ mode: 'closed' });
    shadow.innerHTML = '<p aria-owns="b"></p><p id="b"></p>';
    document.querySelector('#a').setAttribute('aria-owns', 'c');`);
  const owners = `[document, shadow].map(root => root.querySelectorAll('[aria-owns]').length)`;
  expect(await window.page.value(owners)).toEqual([0, 0]);
});

test('what is hidden tells no program its name or more, and takes no press that one sends it', async () => {
  await expect.poll(toldWindows).toBe(0);
  const window = desktop.windows.create({ width: 600, height: 500, title: 'Covered', show: false });
  await window.page.load('data:text/html,<title>0</title><body onmousedown="document.title++">');
  const named = () => safely(() => xdotool('search', '--name', '^Covered$').trim(), '');
  expect([toldWindows(), named()]).toEqual([0, '']);
  window.show();
  await expect.poll(toldWindows).toBeGreaterThan(0);
  await expect.poll(named).not.toBe('');
  const id = named();
  const press = () => xdotool('mousemove', '--window', id, 50, 50, 'click', '--window', id, 1);
  press();
  await expect.poll(window.page.title).toBe('1');
  window.hide();
  await expect.poll(toldWindows).toBe(0);
  window.setTitle('Covered');
  press();
  expect(await window.page.value('document.title')).toBe('1');
  expect(named()).toBe('');
  window.show();
  // A busy window host may otherwise get the press before it has shown the window.
  await expect.poll(toldWindows).toBeGreaterThan(0);
  press();
  await expect.poll(window.page.title).toBe('2');
  window.destroy();
});

function toldWindows(): number {
  return childrenOf('root').length;
}

/**
 * Returns the names of all elements that a screen reader finds. Also asks for the position of each
 * element, because that crashed the window host with Qt 6.4 and 6.8 after a page had crashed.
 */
function readEverything(from = 'root'): readonly string[] {
  const name = /string "(.*)"/.exec(ask(from, PROPERTY, `string:${ACCESSIBLE}`, 'string:Name'));
  ask(from, `${ACCESSIBLE}.GetIndexInParent`);
  return [name?.[1] ?? '', ...childrenOf(from).flatMap(child => readEverything(child))];
}

function childrenOf(id: string): readonly string[] {
  const found = ask(id, `${ACCESSIBLE}.GetChildren`).matchAll(/object path ".*\/(.+)"/g);
  return Array.from(found, ([, child = '']) => child);
}

const ACCESSIBLE = 'org.a11y.atspi.Accessible';
const PROPERTY = 'org.freedesktop.DBus.Properties.Get';

/** Returns the window host's answer to a question of a screen reader. Throws if there is none. */
function ask(id: string, ...question: readonly string[]): string {
  const [, program = ''] = /^program (.+)$/m.exec(said) ?? [];
  const to = [`--bus=${address}`, '--print-reply', `--dest=${program}`];
  const thing = `/org/a11y/atspi/accessible/${id}`;
  return execFileSync('dbus-send', [...to, thing, ...question], { encoding: 'utf8' });
}
