/*
 * Follows a page's request for the screen to the question in the workspace and back. `meeting`
 * opens a managed page and clicks in it, the page calls `wants`, the tests read and press the
 * dialog in the workspace's own page, and the outcome arrives in the asking page's `ended`.
 */
import { expect, test } from 'vitest';
import { registerDisplayMediaPicker } from '../../src/main/devices/media/display-media-picker.ts';
import type { Page } from '../../src/platform/pages.ts';
import { workspacePage } from './workspace-page.ts';

const { site, main, views, desktop, xdotool } = await workspacePage(0, [
  ground =>
    registerDisplayMediaPicker(ground, {
      views: {
        // Looks `views` up at the time of the call, because this object is built before the
        // destructuring above has assigned it.
        setManagedBrowserViewsOccluded: is => views().setManagedBrowserViewsOccluded(is),
      },
    }),
]);
const WANTS = `const wants = frame => frame.navigator.mediaDevices.getDisplayMedia({ video: true })
  .then(() => 'seen', ({ name }) => name).then(end => { ended = end; }); ended = null;`;

site.serve('/frame', '<title>A frame</title>');
site.serve('/call', `<iframe src="/frame"></iframe><script>${WANTS}</script>`);

/**
 * Null means that no dialog is open, which the tests use to see that the question has gone.
 */
const question = () =>
  main().page.value('document.querySelector("dialog h2")?.textContent ?? null');
/**
 * Buttons go by their position: 0 shares, 1 refuses. Without a dialog the script would throw.
 */
const press = (button: number) =>
  main().page.run(`document.querySelectorAll("dialog button")[${button}].click()`);

/** For a few seconds from then on a page may ask. */
async function clickIn(page: Page) {
  const { x, y } = main().bounds();
  await page.run('clicked = false; onpointerdown = () => { clicked = true; }');
  await expect
    .poll(() => {
      // The page lies at 100, 200 in the window, so this point is 280, 190 inside it, near its
      // lower right corner and beneath the iframe, whose default height is 150. A click in the
      // iframe would not reach the listener on the page.
      xdotool('mousemove', x + 380, y + 390, 'click', 1);
      return page.value('clicked');
    })
    .toBe(true);
}

/** A page in the session of the Microsoft pages, where the person has just clicked. */
async function meeting(host: string): Promise<Page> {
  const url = site.url('/call', host);
  const options = { id: host, url, visible: true, partition: 'persist:m365' };
  const bounds = { x: 100, y: 200, width: 300, height: 200 };
  await main().page.run(`kelvora.managedBrowser.create(${JSON.stringify({ ...options, bounds })})`);
  // Creating the page hands nothing back, so it is found by its address once it has loaded.
  const find = () => desktop.pages.all().find(page => page.url() === url && !page.isLoading());
  await expect.poll(find).toBeTruthy();
  const page = find() ?? main().page;
  await clickIn(page);
  return page;
}

test('a meeting sees the screen once the person agreed in the workspace', async () => {
  const page = await meeting('teams.microsoft.com');
  // Pressed before anybody can have read the question, its button does nothing.
  await main().page.run(`new MutationObserver((_, watching) => {
    const share = document.querySelector('dialog .primary');
    if (share) watching.disconnect();
    share?.click();
  }).observe(document.body, { childList: true, subtree: true })`);
  await page.run('wants(window)');
  await expect.poll(question).toBe('Share your screen?');
  const picture = 'document.querySelector("dialog img").naturalHeight';
  await expect.poll(() => main().page.value(picture)).toBe(180);
  // The press made by the observer came too early, so the request is still open.
  expect(await page.value('ended')).toBeNull();
  // Presses again on each poll until the button takes effect, and leaves out the press once the
  // dialog has gone, as there would be nothing to click.
  const answeredBy = async (button: number) => {
    if ((await question()) !== null) await press(button);
    return page.value('ended');
  };
  await expect.poll(() => answeredBy(0)).toBe('seen');
  await expect.poll(question).toBeNull();

  // A frame has asked and gone: the question is now whoever asked last's.
  await clickIn(page);
  // The handler is in place before the frame asks. When the frame moves on to another document,
  // its load makes the page itself ask and clears `ended`, so the refusal read below belongs to
  // the second request.
  await page.run(`document.querySelector('iframe').onload = () => { ended = null; wants(window); };
    wants(frames[0])`);
  await expect.poll(question).toBe('Share your screen?');
  await page.run('frames[0].location = "/links"');
  await expect.poll(() => page.value('frames[0].document.title')).toBe('Links');
  await expect.poll(() => answeredBy(1)).toBe('NotAllowedError');
});

test('nobody is asked for a page that is no meeting', async () => {
  // The person has clicked here too, so the refusal is not for want of a click.
  const page = await meeting('outside.example.com');
  await page.run('wants(window)');
  await expect.poll(() => page.value('ended')).toBe('NotAllowedError');
  expect(await question()).toBeNull();
});
