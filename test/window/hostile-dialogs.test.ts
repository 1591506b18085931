import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { realViews } from './real-views.ts';

const { site, desktop, open, main, xdotool, windowSizes } = await realViews();

test('a page has nothing drawn or loaded by what its tip says', async () => {
  const view = await open('tip', site.url('/'));
  await view.run(`document.documentElement.style.height = '100%';
    document.documentElement.title = '<img src="file:///dev/ptmx">'`);
  const { x, y } = main().bounds();
  const rest = () => {
    xdotool('mousemove', x + 150 + Math.random() * 100, y + 200);
    return windowSizes();
  };
  await expect.poll(rest, { interval: 1500 }).toHaveLength(2);
  expect(await view.value('1 + 1')).toBe(2);
});

test('the question whether to replace a file shows its name as it stands', async () => {
  const defaultPath = join(await temporaryFolder(), '<br>'.repeat(40));
  writeFileSync(defaultPath, '');
  const close = new AbortController();
  const saved = desktop.dialogs.showSaveDialog({ defaultPath, signal: close.signal });
  const ask = () => {
    if (windowSizes().length === 2) xdotool('key', 'Return');
    return windowSizes();
  };
  await expect.poll(ask, { interval: 1000 }).toHaveLength(3);
  const heights = windowSizes().map(([, height]) => height);
  expect(Math.min(...heights)).toBeLessThan(250);
  close.abort();
  await saved;
});
