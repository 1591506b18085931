/*
 * Drives the print and PDF calls over the page bridge against a scripted host, with time moved by
 * hand. A document arrives either whole in one call or as begin, chunks and commit, tied together
 * by the token that begin returns. The shared setup answers the host's side of a render: loading
 * the page, serving the document over its own scheme, finishing, and handing back fixed PDF bytes.
 * The tests then look at the answers and at what the host was asked to do.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { registerPrintCaptureIpc } from '../../../../src/main/files/paper/print-calls.ts';
import {
  paper,
  wholeHtmlToPdf,
} from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import { fieldsOf } from '../../../../src/shared/strict-read.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { pageGround } from '../../../support/page-ground.ts';

const OPTIONS = { marginsPx: { top: 96, right: 0, bottom: 48, left: 0 }, direction: 'ltr' };
const SITE = { inPlace: false, canGoBack: false, canGoForward: false };
const PDF = '%PDF-1.4 and more';

/** Documents of pages, laid out by an engine that prints each as the same file. */
async function printing() {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warned.mockRestore());
  const clock = manualClock();
  const rig = await pageGround({ clock });
  const { host, ground, desktop } = rig;
  const module = registerPrintCaptureIpc(ground);
  // A render goes through in a fixed chain: the load asks the scheme for the document, the answer
  // to that finishes the page, and only then can the PDF be asked for. Other addresses merely
  // report that the page went there.
  host.reply('page.load', ({ page, load, url }) => {
    host.fire('page.started', { page, url, load });
    const session = host.asked('page.create').find(made => made.page === page)?.session ?? -1;
    const isDocument = url.startsWith('vimra-pdf-render:');
    // The page's own id serves as the request id, so that the scheme's answer below can tell which
    // page to finish.
    if (isDocument) host.fire('scheme.asked', { session, request: page, url, method: 'GET' });
    else host.fire('page.went', { page, url, ...SITE });
    return null;
  });
  host.reply('scheme.answer', ({ request: page }) => {
    host.fire('page.finished', { page });
    return null;
  });
  host.reply('page.run', () => 'true');
  host.reply('page.pdf', () => ({ data: Buffer.from(PDF).toString('base64'), rest: null }));
  // A further window with a bridge of its own, for calls that come from somewhere other than the
  // workspace.
  const windowOf = () => {
    const { page } = desktop.windows.create({ width: 1, height: 1 });
    return { page, bridge: host.from(page) };
  };
  return {
    ...rig,
    ...{ clock, module, windowOf },
    ask: (step: object, from = rig.page) => from.request(paper.htmlToPdf.channel, step),
    async begin(length: number, from = rig.page) {
      const step = { op: 'begin', length, options: OPTIONS };
      return String(fieldsOf(await from.request(paper.htmlToPdf.channel, step)).token);
    },
    /** Of the last document, with what was put before it. */
    served: () =>
      host
        .asked('scheme.add')
        .map(({ data }) => Buffer.from(data, 'base64').toString())
        .join(''),
  };
}

const FAILED = { ok: false, code: 'render_failed' };

it('prints what came in slices, whole and behind its policy', async () => {
  const { ask, begin, served, host } = await printing();
  // The cut runs through the surrogate pair of the emoji. Lengths and offsets count UTF-16 units,
  // so the slices start at 0, 18 and 20 of 22; turning each slice into bytes by itself would spoil
  // the emoji.
  const slices = ['<!DOCTYPE html><p>', 'a\ud83d', '\ude00b'];
  const token = await begin(slices.join('').length);
  let offset = 0;
  for (const text of slices) {
    expect(await ask({ op: 'chunk', token, offset, text })).toEqual({ ok: true });
    offset += text.length;
  }
  const answer = fieldsOf(await ask({ op: 'commit', token }));
  expect(Buffer.from(answer.pdf as ArrayBuffer).toString()).toBe(PDF);
  // The policy has to stand right after the doctype and before any of the document's own markup.
  expect(served()).toMatch(/^<!DOCTYPE html><meta [^>]+default-src 'none'[^>]+"><p>a😀b$/);
  // Margins go in as CSS pixels and reach the host in inches, 96 to the inch: 96 becomes 1 and 48
  // becomes 0.5.
  expect(host.asked('page.pdf')).toMatchObject([{ margins: { top: 1, bottom: 0.5 } }]);
  expect(host.order()).toContain('session.clear');
  // A token is spent by its commit.
  expect(await ask({ op: 'commit', token })).toEqual(FAILED);
});

// Each document is declared as 20 units long. A refused tag has to be found even where no single
// slice holds all of it, as in "<lin", "k" and " ".
it.each([
  ['a tag across two slices', ['<ifr', 'ame ']],
  ['a tag across three', ['<lin', 'k', ' ']],
  ['an empty slice', ['']],
  ['more than was declared', ['x'.repeat(30)]],
  ['an unfinished document', []],
])('drops %s, and takes the next document at once', async (_, slices) => {
  const { ask, begin } = await printing();
  const token = await begin(20);
  let offset = 0;
  for (const text of slices) {
    await ask({ op: 'chunk', token, offset, text });
    offset += text.length;
  }
  if (slices.length === 0) expect(await ask({ op: 'commit', token })).toEqual(FAILED);
  // The token is dead after the first fault, even for a slice that would have fitted.
  expect(await ask({ op: 'chunk', token, offset, text: 'x' })).toEqual(FAILED);
  // Were the place still held, this would be answered with busy and there would be no token to
  // match.
  expect(await begin(1)).toMatch(/^[\da-f-]{36}$/);
});

it('keeps one place for each window and two in all, from the beginning of a document', async () => {
  const { ask, begin, windowOf, clock, page } = await printing();
  const [second, third] = [windowOf(), windowOf()];
  const busy = { ok: false, code: 'busy' };
  const step = { op: 'begin', length: 5, options: OPTIONS };
  const token = await begin(5);
  expect(await ask(step)).toEqual(busy);
  // A document sent whole needs a place too, so it cannot get round the one that is held by
  // slices.
  expect(await page.request(wholeHtmlToPdf.channel, 'x', OPTIONS)).toEqual(busy);
  await begin(5, second.bridge);
  expect(await ask(step, third.bridge)).toEqual(busy);

  // Neither another window nor another spelling names a document.
  const slice = { op: 'chunk', offset: 0, text: 'abcde' };
  expect(await ask({ ...slice, token }, second.bridge)).toEqual(FAILED);
  expect(await ask({ ...slice, token: token.toUpperCase() })).toEqual(FAILED);
  expect(await ask({ ...slice, token })).toEqual({ ok: true });

  // Leaving the page gives up the place of its document, which lets the third window in without
  // any time passing.
  void second.page.load('https://elsewhere.test/').catch(() => {});
  await clock.advance(0);
  expect(await ask(step, third.bridge)).toMatchObject({ ok: true });
  // A document left unfinished for a minute loses its token and its place.
  await clock.advance(60_000);
  expect(await ask({ op: 'commit', token })).toEqual(FAILED);
  expect(await ask(step)).toMatchObject({ ok: true });
});

it('ends a render that takes too long, and every one at a lock', async () => {
  const { host, page, clock, module, ask } = await printing();
  const isPrinting = () => host.asked('page.pdf').length;
  // The host never delivers the PDF, so only the time limit or the lock can end these renders.
  host.reply('page.pdf', () => new Promise<never>(() => {}));
  const late = page.request(wholeHtmlToPdf.channel, 'x', OPTIONS);
  // Time may move only once the render has got as far as the PDF.
  await expect.poll(isPrinting).toBe(1);
  await clock.advance(120_000);
  expect(await late).toEqual({ ok: false, code: 'timeout' });
  const locked = page.request(wholeHtmlToPdf.channel, 'x', OPTIONS);
  await expect.poll(isPrinting).toBe(2);
  module.closeWindows?.();
  expect(await locked).toEqual(FAILED);
  // One window for each of the two renders; neither outlives its render, however that ended.
  expect(host.asked('window.destroy')).toHaveLength(2);
  // Closing the windows ends the renders under way but does not shut the service for later
  // documents.
  expect(await ask({ op: 'begin', length: 1, options: OPTIONS })).toMatchObject({ ok: true });
});

it('prints and shows the workspace alone, and to itself alone', async () => {
  const { host, page, main, windowOf } = await printing();
  host.reply('page.picture', () => ({ data: Buffer.from('PNG').toString('base64'), rest: null }));
  const document = paper.printDocument.channel;
  const toPdf = paper.printToPDF.channel;
  const screenshot = paper.captureScreenshot.channel;
  await page.request(document, { landscape: true, silent: null });
  // A null option counts as not given, so silent becomes false. Backgrounds are printed without
  // being asked for.
  const printed = { page: main.page.id, landscape: true, silent: false, backgrounds: true };
  expect(host.asked('page.print')).toMatchObject([printed]);
  expect(Buffer.from((await page.request(toPdf)) as Uint8Array).toString()).toBe(PDF);
  expect(Buffer.from((await page.request(screenshot)) as Uint8Array).toString()).toBe('PNG');
  const { bridge } = windowOf();
  // Another window gets null instead of an error, and its print request below adds nothing to the
  // one print made above.
  expect(await Promise.all([toPdf, screenshot].map(channel => bridge.request(channel)))).toEqual([
    null,
    null,
  ]);
  await bridge.request(document);
  expect(host.asked('page.print')).toHaveLength(1);
});

it('tells whoever prints where nothing comes of it, but not where they cancel', async () => {
  const { host, page, main } = await printing();
  for (const outcome of ['cancelled', 'failed'] as const) {
    host.reply('page.print', () => outcome);
    await page.request(paper.printDocument.channel);
    // Waits until this print has reached the host, because the next round replaces the reply.
    await expect.poll(() => host.asked('page.print').length).toBe(outcome === 'failed' ? 2 : 1);
  }
  const told = { window: main.id, message: 'This could not be printed.' };
  // The list has to match in length as well: one message for two prints, so the cancelled one said
  // nothing.
  await expect.poll(() => host.asked('dialog.message')).toMatchObject([told]);
});
