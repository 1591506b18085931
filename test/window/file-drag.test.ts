import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

test('a file is dragged out of a page into another window, but only while a button is held', async () => {
  const file = join(await temporaryFolder(), 'דוח.txt');
  writeFileSync(file, 'hello');
  const window = async (x: number, html: string) => {
    const made = desktop.windows.create({ x, y: 0, width: 300, height: 300 });
    await made.page.load(`data:text/html,${encodeURIComponent(html)}`);
    made.show();
    return made.page;
  };
  const source = await window(
    0,
    `<title>source</title><body style="height: 250px" onmousemove="document.title = 'reached'"
      onmousedown="document.title = 'held'">`,
  );
  const target = await window(
    400,
    `<title>target</title><body style="height: 250px">
    <script>
      // The engine has heard by the next one that the page takes the file.
      let heard = 0;
      ondragover = event => {
        event.preventDefault();
        heard += 1;
        if (heard === 3) document.title = 'over';
      };
      ondrop = async event => {
        event.preventDefault();
        const [file] = event.dataTransfer.files;
        document.title = file.name + ' ' + (await file.text());
      };
    </script>`,
  );
  expect(await source.drag(file, '')).toBe(false);

  const reached = () => {
    xdotool('mousemove', 90, 100, 'mousemove', 100, 100);
    return source.title();
  };
  await expect.poll(reached).toBe('reached');
  xdotool('mousedown', 1);
  await expect.poll(() => source.title()).toBe('held');
  const dragged = source.drag(file, '');
  let x = 100;
  const move = () => {
    x = x < 500 ? x + 50 : x - 10;
    xdotool('mousemove', x, 120);
    return target.title();
  };
  await expect.poll(move).toBe('over');
  // The host answers meanwhile.
  expect(await source.run('1 + 1')).toBe(2);
  xdotool('mouseup', 1);
  expect(await dragged).toBe(true);
  await expect.poll(() => target.title()).toBe('דוח.txt hello');
});
