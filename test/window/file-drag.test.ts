/*
 * Drags files between windows of a real desktop, with xdotool moving the pointer and pressing its
 * button. Page titles serve as signals: scripts inside the pages set them, and the tests poll them
 * before the next step. All tests share one desktop, which starts only after a leftover picture
 * folder has been laid out for it.
 */
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { realDesktop } from './real-desktop.ts';

/** As the engine names it, which makes one for each picture. */
const leftPicture = join(tmpdir(), 'Test-abcXYZ');
// The folder must be there, dated to 1970, before realDesktop() runs, because the first test
// expects the desktop to remove it unasked.
mkdirSync(leftPicture, { recursive: true });
writeFileSync(join(leftPicture, 'picture.png'), '');
utimesSync(leftPicture, 0, 0);
const { desktop, xdotool } = realDesktop();

test('a picture that was dragged out of a page goes though its host had ended by itself', () =>
  expect.poll(() => existsSync(leftPicture)).toBe(false));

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

  // Going by way of 90 makes each try a real movement, even if the pointer already rests at 100.
  const reached = () => {
    xdotool('mousemove', 90, 100, 'mousemove', 100, 100);
    return source.title();
  };
  await expect.poll(reached).toBe('reached');
  xdotool('mousedown', 1);
  await expect.poll(() => source.title()).toBe('held');
  // Not awaited here, because the drag ends only after the button is released further down.
  const dragged = source.drag(file, '');
  let x = 100;
  // The pointer has to keep moving for further dragover events. From 100 it climbs by 50 to 500,
  // then wanders between 490 and 540, which stays inside the target at 400 to 700.
  const move = () => {
    x = x < 500 ? x + 50 : x - 10;
    xdotool('mousemove', x, 120);
    return target.title();
  };
  await expect.poll(move).toBe('over');
  // The host answers meanwhile.
  expect(await source.value('1 + 1')).toBe(2);
  xdotool('mouseup', 1);
  expect(await dragged).toBe(true);
  await expect.poll(() => target.title()).toBe('דוח.txt hello');
});

test('a list of no files that is dragged over from another program takes nobody along', async () => {
  const { page } = desktop.windows.create({ x: 300, y: 300, width: 300, height: 300 });
  await page.load('data:text/html,<title>target</title>');
  const script = join(import.meta.dirname, 'drag-source.py');
  const other = spawn('/usr/bin/python3', [script], { stdio: ['ignore', 'pipe', 'ignore'] });
  onTestFinished(() => void other.kill());
  let said = '';
  other.stdout.on('data', text => {
    said += text;
  });
  const drag = () => {
    // The pauses give both programs time to notice each stop before the button is let go at 420,
    // inside the window.
    const way = [20, 40, 400, 420].flatMap(to => ['mousemove', to, to, 'sleep', 0.2]);
    xdotool('mousemove', 10, 10, 'mousedown', 1, ...way, 'mouseup', 1);
    return said;
  };
  await expect.poll(drag, { interval: 500 }).toContain('dragged');
  expect(await page.value('1 + 1')).toBe(2);
});
