import { afterAll, expect, test } from 'vitest';
import { startBus } from './played-bus.ts';
import { realDesktop } from './real-desktop.ts';

let said = '';
let endBus = () => {};
const { desktop } = realDesktop(async () => {
  const bus = await startBus('screen-reader.py', lines => {
    said += lines;
  });
  endBus = bus.end;
});
afterAll(() => endBus());

test('a screen reader that is on is told what stands on a page', async () => {
  const { page } = desktop.windows.create({ width: 600, height: 400 });
  await page.load(
    'data:text/html,<label>PIN <input type="password"></label><button>Unlock</button>',
  );
  await expect.poll(() => said.split('\n')).toEqual(expect.arrayContaining(['PIN', 'Unlock']));
});
