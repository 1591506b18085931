/*
 * Asks for screen capture from a page in a real window and checks what the page gets for different
 * answers of the chooser. The served script turns a request into one string in the page's global
 * `ended`: the name of the error, or the kinds of the tracks followed by the width of the video.
 * The helper on the test side starts a request and hands back a reader of that global, which the
 * tests poll. Session, page and mocks are shared, so a fresh document and a chooser that answers
 * null are set up before a test starts.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { serve } from '../../development/http.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { ScreenChooser } from '../../src/platform/screen-sharing.ts';
import type { PermissionHandler } from '../../src/platform/sessions.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();
const session = desktop.sessions.fromPartition('meetings');
const { origin, close } = await serve((_, response) => {
  response.setHeader('content-type', 'text/html');
  response.end(`<script>
    const told = async stream => {
      const video = document.createElement('video');
      video.srcObject = stream;
      await video.play();
      return [...stream.getTracks().map(({ kind }) => kind), video.videoWidth].join(' ');
    };
    const wants = ask => ask.then(told, ({ name }) => name).then(end => { ended = end; });
    ended = null;
  </script><p>A meeting`);
});
const choose = vi.fn<ScreenChooser>();
/**
 * Grants `display-capture` and denies any other permission. Its recorded calls are not reset
 * between tests, so a test looks at the last call or for a call among all.
 */
const permit = vi.fn<PermissionHandler>(({ permission }) => permission === 'display-capture');
let page: Page;

const PICTURE = { width: 320, height: 180 };
const SCREEN = 'navigator.mediaDevices.getDisplayMedia({ video: true, audio: true })';
const OLD_WAY =
  "navigator.mediaDevices.getUserMedia({ video: { mandatory: { chromeMediaSource: 'desktop' } } })";
/**
 * `replace` changes the first match alone, which is the start of the constraints, so `audio: true`
 * lands beside `video` and not inside it.
 */
const WITH_MICROPHONE = OLD_WAY.replace('{ video', '{ audio: true, video');

/** Where there is no microphone either, the page hears of that; newer engines break off an old way. */
const REFUSED = /^(Abort|NotAllowed|NotFound)Error$/;

/** How the page's wish ended; null: not yet. */
async function wants(ask: string, on = page) {
  // Clearing `ended` in the same script as the request keeps the outcome of an earlier request
  // from satisfying the next poll.
  await on.run(`ended = null; wants(${ask})`);
  return () => on.value('ended');
}

beforeAll(() => {
  session.setPermissionHandler(permit);
  const window = desktop.windows.create({ width: 500, height: 400, page: { session } });
  page = window.page;
});
afterAll(close);
beforeEach(async () => {
  // The reset drops recorded calls as well as behaviour, so call counts and `calls[0]` start anew
  // with the test. The load comes last and replaces the document in which an earlier test may have
  // left a request waiting.
  choose.mockReset().mockResolvedValue(null);
  session.setScreenChooser(choose);
  await page.load(`${origin}/`);
});

async function click() {
  const { x, y } = desktop.windows.all()[0]?.bounds() ?? { x: 0, y: 0 };
  xdotool('mousemove', x + 50, y + 50, 'click', 1);
}

test('a page sees the screen only once somebody chose it, whichever way it asks', async () => {
  session.setScreenChooser(null);
  for (const ask of [SCREEN, OLD_WAY, WITH_MICROPHONE]) {
    await expect.poll(await wants(ask)).toMatch(REFUSED);
  }
  expect(permit.mock.calls).toContainEqual([
    expect.objectContaining({ permission: 'display-capture', requestingUrl: origin }),
  ]);
  expect(choose).not.toHaveBeenCalled();
  session.setScreenChooser(choose);
  for (const ask of [SCREEN, OLD_WAY, WITH_MICROPHONE]) {
    await expect.poll(await wants(ask)).toMatch(REFUSED);
  }
  // The first call stems from `SCREEN`, which asks with `audio: true`.
  expect(choose.mock.calls[0]?.[0].wantsSound).toBe(true);

  // This id does not come from `request.screens`, and the page is refused just as it is for null.
  choose.mockResolvedValue({ screen: { id: 'screen:another' }, sound: true });
  await expect.poll(await wants(SCREEN)).toBe('NotAllowedError');
  choose.mockImplementation(async request => {
    const [screen] = await request.screens(PICTURE);
    // A PNG holds its width as a big-endian number at byte 16. The picture keeps the shape of the
    // screen within the 320 by 180 box: a screen 1400 wide, shrunk to a fifth, gives 280 and not
    // 320.
    expect(Buffer.from(screen?.picture ?? '', 'base64').readUInt32BE(16)).toBe(280);
    return screen ? { screen, sound: false } : null;
  });
  // The page asked for sound too, but the choice said `sound: false`, so a video track is all it
  // gets.
  await expect.poll(await wants(SCREEN)).toBe('video 1400');
});

test('a page sees one window alone, where the engine can show it', async context => {
  const other = desktop.windows.create({ width: 300, height: 200, title: 'Shown' });
  await other.page.load('data:text/html,<title>Shown</title>');
  let hasWindows = false;
  choose.mockImplementation(async request => {
    const screens = await request.screens(PICTURE);
    // More than one source means that windows are listed besides the screen; otherwise the test is
    // skipped below.
    hasWindows = screens.length > 1;
    const screen = screens.find(({ label }) => label === 'Shown');
    return screen ? { screen, sound: false } : null;
  });
  const ended = await wants(SCREEN);
  // Waits for any outcome, so that the other window is destroyed before a skip or a failed
  // expectation can leave it open for later tests.
  await expect.poll(ended).not.toBeNull();
  other.destroy();
  if (!hasWindows) context.skip();
  expect(await ended()).toBe('video 300');
});

test('a page can go while it waits for a choice', async () => {
  // A promise that never settles keeps both requests waiting while one page is destroyed and the
  // other loads anew. The last request shows that choosing still works after that.
  choose.mockReturnValue(new Promise(() => {}));
  const going = desktop.windows.create({ width: 300, height: 200, page: { session } });
  await going.page.load(`${origin}/`);
  await wants(SCREEN, going.page);
  await wants(SCREEN);
  await expect.poll(() => choose.mock.calls.length).toBe(2);
  going.destroy();
  choose.mockReset().mockResolvedValue(null);
  await page.load(`${origin}/`);
  await expect.poll(await wants(SCREEN)).toBe('NotAllowedError');
});

test('it is told whether the person has just done something in the document', async () => {
  const gesture = async () => {
    await expect.poll(await wants(SCREEN)).toBe('NotAllowedError');
    // The poll above has seen the request end, so the last calls of both mocks belong to it.
    return [choose.mock.lastCall?.[0].userGesture, permit.mock.lastCall?.[0].byPerson];
  };
  expect(await gesture()).toEqual([false, false]);
  // Clicks again on each attempt, since a click may reach the page only after the request was
  // made.
  await expect.poll(() => click().then(gesture)).toEqual([true, true]);
  await page.load(`${page.url()}?other`);
  expect(await gesture()).toEqual([false, false]);
});

test('an answer that comes when the document has gone is not taken for its successor', async () => {
  const answers: ((shared: Awaited<ReturnType<ScreenChooser>>) => void)[] = [];
  choose.mockImplementation(() => new Promise(resolve => answers.push(resolve)));
  await wants(SCREEN);
  await expect.poll(() => answers.length).toBe(1);
  await page.load(`${page.url()}?other`);
  const ended = await wants(SCREEN);
  await expect.poll(() => answers.length).toBe(2);
  // The source is real and comes from the second request, so the late first answer would be a
  // valid one if it were taken for the new document.
  const [screen] = (await choose.mock.lastCall?.[0].screens(PICTURE)) ?? [];
  if (screen) answers[0]?.({ screen, sound: false });
  // That nothing happens cannot be polled for: `ended` is null already and a poll would pass at
  // once.
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(await ended()).toBeNull();
  answers[1]?.(null);
  await expect.poll(ended).toBe('NotAllowedError');
});
