import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { serve } from '../../development/http.ts';
import type { Session } from '../../src/platform/sessions.ts';
import { outcomeOf } from './page-acts.ts';
import { playedHost, realDesktop } from './real-desktop.ts';

/**
 * With bounds that are reached soon, and without gigabytes of memory. What a page has used up does not
 * come back with time, of which a busy computer takes more.
 */
const SCARCE = `
import runpy, sys
sys.path.insert(0, sys.argv[1])
from limits import allowances, processes
processes.MOST_FILES = 512
class Allowance(allowances.Allowance):
    def __init__(self, at_once, a_second):
        super().__init__(at_once, 0)
allowances.Allowance = Allowance
runpy.run_path(sys.argv[1] + "/main.py", run_name="__main__")`;
const { desktop } = realDesktop(undefined, undefined, undefined, playedHost(SCARCE));
let session: Session;
beforeEach(({ task }) => {
  session = desktop.sessions.fromPartition(task.id);
  // From then on the window host hears of each request.
  session.setRequestFilter(() => true);
});

async function pageOf(html: string, script = 'loaded += 1') {
  const { origin, close } = await serve((request, response) => {
    response.setHeader('content-type', request.url === '/' ? 'text/html' : 'text/javascript');
    response.setHeader('cache-control', 'no-store');
    response.end(request.url === '/' ? html : script);
  });
  onTestFinished(close);
  const { page } = desktop.windows.create({ width: 300, height: 200, page: { session } });
  await page.load(`${origin}/`);
  return page;
}

test('a page gets its scripts however often it loads', async () => {
  const scripts = Array.from({ length: 50 }, (_, at) => `<script src="/${at}"></script>`);
  const page = await pageOf(`<script>loaded = 0</script>${scripts.join('')}`);
  for (let load = 1; load < 15; load += 1) {
    await page.load(page.url());
    expect(await page.value('loaded')).toBe(50);
  }
});

test('of several pages that leave their answers unread, the greediest is ended', async () => {
  // A short one is taken in at once.
  const pages = await Promise.all(['', ''].map(html => pageOf(html, ' '.repeat(2e5))));
  // Some at once: one after the other takes minutes on a busy computer.
  const keep = `held = []; let asked = 0;
    for (const _ of 'abc') (async () => { for (;;) held.push(await fetch('/' + asked++)); })()`;
  for (const page of pages) await page.run(keep);
  await expect.poll(() => pages.filter(page => page.isCrashed()).length).toBe(1);
});

test('a page gets hundreds of pictures, and not thousands of anything', async () => {
  const page = await pageOf('');
  // More at once, or unread, would be too many open files.
  const load = `(async () => {
    let got = 0;
    const load = () => fetch('/picture').then(answer => answer.text()).then(() => { got += 1; }, () => {});
    for (let asked = 0; asked < 1200; asked += 50) await Promise.all(Array.from({ length: 50 }, load));
    return got;
  })()`;
  const got = await outcomeOf(page, load);
  // The engine may ask for the site's own picture too.
  expect([999, 1000]).toContain(got);
});
