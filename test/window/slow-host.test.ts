/*
 * Stops the windows' host process with SIGSTOP and checks what can be seen and typed while it
 * hangs. The effects are observed from outside the host: `watchPoint` records the colours at one
 * point of the screen, and keys come from `xdotool`. Where a test has to read a value from a page
 * afterwards, it continues the host first, because a stopped one cannot reply.
 */
import { execFileSync } from 'node:child_process';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { startVirtualDisplay } from '../../scripts/display.mjs';
import type { Page } from '../../src/platform/pages.ts';
import { internetForTest } from '../support/played-internet.ts';
import { SHIPPED } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { openProgram } from './opened-program.ts';
import { realDesktop, signalHost } from './real-desktop.ts';
import { watchPoint } from './watched-point.ts';

const RED = '#ff0000';
const BLUE = '#0000ff';
/** The empty desktop. */
const NOTHING = '#000000';

const redden = (page: Page) =>
  page.run(`{
    const red = document.createElement('div');
    red.style = 'position: fixed; inset: 0; z-index: 99; background: ${RED}';
    document.body.append(red);
  }`);

/** Whether a program could have it for itself now, as one that no other has. */
function isKeyboardFree(): boolean {
  // `XGrabKeyboard` returns 0 when the grab succeeds and another number when it does not, as when
  // another client holds the keyboard. The grab ends with this short process, so asking does not
  // keep the keyboard. The pointer type is declared because ctypes would otherwise cut the
  // display's address down to an int.
  const grab = `
import ctypes
x11 = ctypes.CDLL("libX11.so.6")
x11.XOpenDisplay.restype = ctypes.c_void_p
display = ctypes.c_void_p(x11.XOpenDisplay(None))
root = ctypes.c_ulong(x11.XDefaultRootWindow(display))
print(x11.XGrabKeyboard(display, root, 0, 1, 1, ctypes.c_ulong(0)))`;
  return execFileSync('/usr/bin/python3', ['-c', grab], { encoding: 'utf8' }).trim() === '0';
}

describe('a window that holds a secret', () => {
  const { desktop, exits, xdotool } = realDesktop();

  test('is neither seen nor typed in once it is hidden, but what came after it, though their host hangs', async () => {
    const look = { frame: false, backgroundColor: BLUE, secret: true };
    const place = { x: 300, y: 200, width: 600, height: 400 };
    const window = desktop.windows.create({ ...place, ...look });
    await window.page.load('about:blank');
    await redden(window.page);
    // The middle of the window: 300 + 600 / 2 and 200 + 400 / 2.
    const seen = watchPoint(600, 400);
    await expect.poll(() => seen.at(-1)).toBe(RED);

    const type = (key: string) => () => {
      xdotool('key', key);
      return window.page.value('typed');
    };
    await window.page.run(`typed = ''; onkeydown = ({ key }) => { typed += key; }`);
    // Repeats the key until one arrives, so `typed` may hold several letters.
    await expect.poll(type('a')).toContain('a');

    // Created and loaded while the host still runs, as a stopped one could not load it.
    const next = desktop.windows.create({ width: 200, height: 100, show: false });
    await next.page.load('data:text/html,<input autofocus>');

    signalHost('SIGSTOP');
    next.show();
    next.focus();
    window.hide();
    // Blue is the window's background colour: the red page is out of sight although its host
    // cannot draw.
    await expect.poll(() => seen.at(-1)).toBe(BLUE);
    xdotool('type', '12x');
    // `12x`, a BackSpace and `3` give `123` only if the keys reach the next window complete and in
    // order.
    xdotool('key', 'BackSpace', '3');
    signalHost('SIGCONT');
    await expect.poll(() => next.page.value('document.querySelector("input").value')).toBe('123');
    expect(await window.page.value('typed')).not.toMatch(/[123]/);
    next.destroy();
    await expect.poll(() => seen.at(-1)).toBe(NOTHING);
  });

  test('gives other programs the keyboard back, however long its host takes', async () => {
    const window = desktop.windows.create({ width: 300, height: 200, secret: true });
    await expect.poll(() => window.isFocused()).toBe(true);
    signalHost('SIGSTOP');
    window.hide();
    // The keyboard is still held right after the hiding and becomes free while the host is
    // stopped. Continuing the host earlier would prove nothing.
    await expect.poll(isKeyboardFree).toBe(false);
    await expect.poll(isKeyboardFree).toBe(true);
    expect(exits).toEqual([]);
    signalHost('SIGCONT');
  });
});

test('a lock ends windows that do not answer it, and the program starts anew', async () => {
  const display = await startVirtualDisplay();
  onTestFinished(display.stop);
  // Set before the program opens, so that its windows come up on the new display.
  process.env.DISPLAY = display.name;
  const internet = await internetForTest();
  const exits: number[] = [];
  const relaunch = vi.fn();
  const { program, workspace, endHost } = await openProgram({
    build: SHIPPED,
    folder: await temporaryFolder(),
    ways: internet.ways,
    // Records the exit code in place of ending the process in which the test runs.
    endProcess: code => exits.push(code),
    relaunch,
  });
  onTestFinished(endHost);
  await redden(await workspace());
  const seen = watchPoint(700, 450);
  await expect.poll(() => seen.at(-1)).toBe(RED);
  // Colours seen up to here are left out of the comparison at the end.
  const before = seen.length;

  signalHost('SIGSTOP');
  // The host is not continued after this, so the lock has to do without its answer.
  await program.lockNow();
  await expect.poll(() => exits).toHaveLength(1);
  expect(relaunch).toHaveBeenCalledOnce();
  // Covered first, then gone.
  await expect.poll(() => seen.slice(before)).toEqual(['#f5f2ec', NOTHING]);
});
