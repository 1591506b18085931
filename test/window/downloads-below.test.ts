/*
 * Starts two downloads without an end and changes the width of the window, to see how the strip
 * below the page makes up for missing room. Both downloads have to be listed before the width
 * changes.
 */
import { expect, test } from 'vitest';
import { workspacePage } from './workspace-page.ts';

const { main, press, browse, desktop } = await workspacePage(0, []);
const read = (expression: string) => main().page.value(expression);

test('below a page in a narrow window those downloads are counted for which it has no room', async () => {
  const bounds = main().bounds();
  const rows = () => read('document.querySelectorAll(".page-downloads li").length');
  const strip = () => read('document.querySelector(".page-downloads").innerText');
  await browse('/titles');
  const outside = () => desktop.pages.all().find(page => page.url().endsWith('/titles'));
  await expect.poll(outside).toBeTruthy();
  await outside()?.run("location = '/endless-file'");
  await expect.poll(rows).toBe(1);
  await browse('/endless-file?another');
  await expect.poll(rows).toBe(2);
  // At 600 one of the two finds no room and is counted as '+1'. At 1000 both fit, and the count
  // has to go.
  main().setBounds({ ...bounds, width: 600 });
  await expect.poll(strip).toMatch('+1');
  main().setBounds({ ...bounds, x: 0, width: 1000 });
  await expect.poll(strip).not.toMatch('+1');
  await press('.page-downloads li .tools button');
  await expect.poll(rows).toBe(1);
});
