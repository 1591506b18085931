/*
 * Checks that a session's handler for a private scheme answers the pages of that session alone,
 * with a body of its own or with a redirect. The handlers and a small HTTP server note what they
 * are asked, which shows also the requests that should not have come.
 */
import { expect, onTestFinished, test } from 'vitest';
import { serve } from '../../development/http.ts';
import { HTML_TO_PDF_SCHEME as SCHEME } from '../../src/shared/contracts/private-schemes.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop } = realDesktop();
const pageOf = (partition: string) => {
  const session = desktop.sessions.fromPartition(partition);
  const { page } = desktop.windows.create({ width: 300, height: 200, page: { session } });
  return { session, page };
};

test('a private address is answered in the session that was told to, and in no other', async () => {
  const { session, page } = pageOf('answers');
  const asked: string[] = [];
  session.setSchemeHandler(SCHEME, ({ url, method }) => {
    asked.push(`${method} ${url}`);
    if (!url.endsWith('/Page')) return null;
    // The title is split over two chunks, so it reads whole only if both are sent in order and
    // decoded as UTF-8.
    const body = ['<title>של', 'ום</title>'].map(text => Buffer.from(text));
    return { type: 'text/html; charset=utf-8', body };
  });
  await page.load(`${SCHEME}://here/Page`);
  expect(page.title()).toBe('שלום');
  await expect(page.load(`${SCHEME}://here/nothing`)).rejects.toThrow();
  const all = [`GET ${SCHEME}://here/Page`, `GET ${SCHEME}://here/nothing`];
  expect(asked).toEqual(all);

  await expect(pageOf('does not').page.load(`${SCHEME}://here/Page`)).rejects.toThrow();
  session.setSchemeHandler(SCHEME, null);
  await expect(page.load(`${SCHEME}://here/Page`)).rejects.toThrow();
  // The list has not grown: neither the other session's page nor the load after the handler was
  // removed reached it.
  expect(asked).toEqual(all);
});

test('a page plays what a private address leads to, also once its session was cleared', async () => {
  const session = desktop.sessions.fromPartition('plays');
  const streams: string[] = [];
  const { origin, close } = await serve(({ url = '' }, response) => {
    streams.push(url);
    response.end();
  });
  onTestFinished(close);
  session.setSchemeHandler(SCHEME, ({ url }) => ({
    redirect: `${origin}${new URL(url).pathname}`,
  }));
  // The handler is set before this, so the test fails if clearing the session's data takes it
  // away.
  await session.clearData();
  const { page } = pageOf('plays');
  // The server's answer is empty and nothing is heard; what counts is that loading `stream/Aa-1`
  // leads to a request for `/Aa-1`.
  await page.load('data:text/html,<title>page</title>');
  await page.run(`new Audio('${SCHEME}://stream/Aa-1').load()`);
  await expect.poll(() => streams).toContain('/Aa-1');
});
