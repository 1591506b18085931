/*
 * Tests that undoing a change scrolls the text back to where that change was made. A local server
 * hands out the workspace with one long text and a web socket that sends an empty list on each
 * connection. Real key presses then make a change at the top, leave for the end and undo, while
 * the scroll position of the focused field tells what is in view.
 */
import { createServer } from 'node:http';
import { afterAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { keyboardIn } from './page-acts.ts';
import { idOf, playedWorkspace } from './played-workspace.ts';
import { portOf } from './port-of.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();
const { listener, held } = playedWorkspace(1);
const server = createServer(listener);
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

test('an undo leads to the place that it changes', async () => {
  new WebSocketServer({ server }).on('connection', socket => socket.send('[]'));
  // Eighty rows are more than a window 700 high can show, so the first row and the last are not in
  // view together.
  held.set(idOf(0), Array.from({ length: 80 }, (_, row) => `Row ${row}: 120 ₪`).join('\n'));
  const window = desktop.windows.create({ width: 1000, height: 700 });
  const { page } = window;
  await page.load(`http://127.0.0.1:${await portOf(server)}/desktop`);
  // The comma makes one expression of two steps: each poll focuses the field again, then reads the
  // text of whatever has the focus.
  const isFocused = "document.querySelector('textarea')?.focus(), document.activeElement.value";
  await expect.poll(() => page.value(isFocused)).toMatch('Row 79');
  await keyboardIn(window);
  // The x goes to the end of the first row and the caret to the end of the text, so the undo has
  // to change a place that is out of view.
  xdotool('key', 'ctrl+Home', 'End', 'x', 'ctrl+End');
  const above = () => page.value('document.activeElement.scrollTop');
  await expect.poll(above).toBeGreaterThan(500);
  xdotool('key', 'ctrl+z');
  await expect.poll(above).toBeLessThan(50);
});
