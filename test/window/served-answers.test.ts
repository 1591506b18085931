/*
 * Serves one document with and without the `PRIVATE` headers and reads from the page's title
 * whether its script ran.
 */
import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../../development/http.ts';
import { PRIVATE } from '../../programs/shared/replies.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop } = realDesktop();

/** As the title of a page from outside, which the workspace keeps. */
const KEPT = '<title>kept</title><script>document.title = "ran"</script>';

// The second row is the control: it shows that the script does run without the headers, so `kept`
// in the first row is their doing.
test.each([
  ['runs nothing', PRIVATE, 'kept'],
  ['would run without its policy', {}, 'ran'],
])('what is served for pages, opened as one, %s', async (_, headers, title) => {
  const { origin, close } = await serve((_request, response) => {
    response.writeHead(200, { ...headers, 'content-type': 'text/html' }).end(KEPT);
  });
  onTestFinished(close);
  const { page } = desktop.windows.create({ width: 300, height: 200 });
  await page.load(origin);
  await expect.poll(page.title).toBe(title);
});
