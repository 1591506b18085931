import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { WINDOW_VIEW_CHANNEL } from '../../src/shared/contracts/local-window-contract.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { exampleViews } from '../support/window-views.ts';
import { keyboardIn } from './page-acts.ts';
import { startBus } from './played-bus.ts';
import { realDesktop } from './real-desktop.ts';

let said = '';
let endBus = () => {};
const { desktop } = realDesktop(async ({ channels }) => {
  channels.handle(WINDOW_VIEW_CHANNEL, () => exampleViews('en').locked);
  const bus = await startBus('screen-reader.py', lines => {
    said += lines;
  });
  endBus = bus.end;
});
afterAll(() => endBus());

test('a screen reader is told of the field for the PIN, and not of its caret first', async () => {
  const window = desktop.windows.create({
    width: 600,
    height: 500,
    page: { bridgeScript: SHIPPED_LAYOUT.windowBridgeScript },
  });
  await window.page.loadFile(join(SHIPPED_LAYOUT.windowsDirectory, 'local-window.html'));
  await keyboardIn(window);
  await expect.poll(() => said.split('\n').find(name => name.endsWith('PIN'))).toBe('PIN');
});
