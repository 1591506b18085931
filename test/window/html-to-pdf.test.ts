/*
 * Renders HTML to PDF through the real desktop and inspects the written files with command line
 * tools for text and outline. The function rendered fills in default options and keeps one render
 * session for all its calls, and sheets waits for the result, saves it and splits its text by
 * page. The tests cover margins, headings, scripts and requests in the document, layout mode and
 * aborted renders. Since the session is shared, a render that left it broken would also fail the
 * ones after it.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { serve } from '../../development/http.ts';
import type { PdfDocumentOptions } from '../../src/main/files/paper/html-to-pdf-options.ts';
import { renderHtmlToPdf } from '../../src/main/files/paper/render-html-to-pdf.ts';
import { renderSession } from '../../src/main/files/paper/render-session.ts';
import { systemClock as clock } from '../../src/shared/timers.ts';
import { testPageDesktop } from '../support/page-desktop.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop } = realDesktop();
/**
 * If KEEP_PDFS is set, the files go to that folder and stay there. Otherwise a temporary folder is
 * used and removed at the end.
 */
const folder = process.env.KEEP_PDFS ?? mkdtempSync(join(tmpdir(), 'pdfs-'));
afterAll(() => process.env.KEEP_PDFS || rmSync(folder, { recursive: true, force: true }));

const PLAIN: PdfDocumentOptions = {
  marginsPx: { top: 96, right: 72, bottom: 96, left: 72 },
  direction: 'ltr',
  lang: null,
  header: '',
  footer: '',
  headerFooterStyle: null,
};
const STYLE = {
  ...{ fontSizePx: 12, lineHeight: 1.2, edgeOffsetPx: 30, minHeightPx: 20 },
  ...{ color: '#a00', fontFamily: "'Noto Sans Hebrew', sans-serif" },
};

let session: ReturnType<typeof renderSession> | null = null;
async function rendered(
  html: string,
  options: Partial<PdfDocumentOptions> = {},
  signal?: AbortSignal,
) {
  // The page desktop is made anew for each call, unlike the session below, which is made at the
  // first call and kept.
  const { pageDesktop } = testPageDesktop(desktop);
  session ??= renderSession(desktop.sessions.fromPartition('render'), clock);
  // Without a signal from the caller, the slot gets one that does not abort.
  const slot = {
    session: () => session as never,
    unwanted: signal ?? new AbortController().signal,
  };
  return renderHtmlToPdf({ desktop: pageDesktop, clock }, slot, [Buffer.from(html)], {
    ...PLAIN,
    ...options,
  });
}

/** The text of each sheet, without the signs that turn its direction. */
async function sheets(name: string, result: ReturnType<typeof rendered>) {
  const answer = await result;
  // Throws the code of the failure, so that a test names the cause and does not fail later over a
  // missing file.
  if (!answer.ok) throw new Error(answer.code);
  const file = join(folder, `${name}.pdf`);
  writeFileSync(file, Buffer.from(answer.pdf));
  const text = execFileSync('pdftotext', ['-layout', file, '-'], { encoding: 'utf8' });
  // Direction signs are taken out because they would break comparisons with the plain words. A
  // form feed ends every page, so two pages split into three parts, and the empty last one is cut
  // off.
  return text
    .replace(/[\u202a-\u202e]/g, '')
    .split('\f')
    .slice(0, -1);
}

/**
 * Ninety numbered paragraphs, enough to fill more than one sheet.
 */
const lines = (text: string) =>
  Array.from({ length: 90 }, (_, line) => `<p>${text} ${line + 1}</p>`).join('');

test.each([
  ['he', 'שלום עולם', 'המסמך הראשון'],
  ['ar', 'مرحبا بكم', 'مستند جديد'],
])(
  'every sheet has its header and footer in the margins, as plain text: %s',
  async (lang, words, header) => {
    const html = `<!doctype html><html lang="${lang}" dir="rtl"><title>x</title>${lines(words)}`;
    const texts = await sheets(
      lang,
      rendered(html, {
        ...{ direction: 'rtl', lang, headerFooterStyle: STYLE },
        ...{ header, footer: 'Kelvora <b> & 2026' },
      }),
    );
    // More than two sheets means that at least one lies between the first and the last.
    expect(texts.length).toBeGreaterThan(2);
    for (const text of texts) {
      // Without blank lines the order is fixed: the header first, then the text of the body, and
      // the footer at the end. The footer's tag must be seen as written.
      const seen = text.split('\n').filter(line => line.trim() !== '');
      expect(seen[0]).toContain(header);
      expect(seen[1]).toContain(words);
      expect(seen.at(-1)).toContain('Kelvora <b> & 2026');
    }
  },
);

test('the headings of a document are listed beside it, each with its sheet', async () => {
  // Mixes awkward headings: an id equal to the heading's text, one id used twice, a hidden
  // heading, a line break inside a title and a heading of mere space.
  const html = `<h1>Report</h1><h2 id="שלום עולם">שלום <b>עולם</b></h2>${lines('first')}
    <h3 id="a">Details</h3><h2 hidden>Never seen</h2><h2 id="a">The \n end</h2><h1> </h1>`;
  // Called for the file it writes, which the next tool reads.
  await sheets('headings', rendered(html));
  const file = join(folder, 'headings.pdf');
  const xml = execFileSync('pdftohtml', ['-xml', '-stdout', '-i', file], { encoding: 'utf8' });
  const outline = xml.slice(xml.indexOf('<outline>')).replaceAll(/[\n\u202a-\u202e]/g, '');
  const entry = (page: number, title: string) => `<item page="${page}">${title}</item>`;
  const inside = (...entries: string[]) => `<outline>${entries.join('')}</outline>`;
  // Levels become nested lists, so Details lies inside the second heading. The hidden and the
  // blank heading have no entry, and the line break has become a single space.
  expect(outline).toContain(
    inside(
      entry(1, 'Report'),
      inside(entry(1, 'שלום עולם'), inside(entry(4, 'Details')), entry(4, 'The end')),
    ),
  );
});

test('a document runs nothing, goes nowhere and asks for nothing', async () => {
  const asked: string[] = [];
  // A real server on this computer notes whatever is requested, so an empty list means that no
  // request reached it.
  const { origin: site, close } = await serve(({ url = '' }, response) => {
    asked.push(url);
    response.end();
  });
  onTestFinished(close);
  // Any script that ran would replace the whole text with one word, so the paragraph that is left
  // shows that none did.
  const html = `<meta http-equiv="refresh" content="0;url=${site}/away">
    <style>@import '${site}/style'; p { background: url(${site}/background) }</style>
    <img src="${site}/image"><img loading="lazy" src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>">
    <script src="${site}/script"></script><script>document.body.textContent = 'ran'</script>
    <p onclick="" id="text">Left alone</p><img src="x" onerror="document.body.textContent = 'ran'">`;
  expect((await sheets('locked', rendered(html))).join()).toContain('Left alone');
  expect(asked).toEqual([]);
});

test.each([
  ['nothing', ''],
  ['comments', '<!-- saved > from --><!---->\n'],
  ['a long one', `<!-->${' '.repeat(9)}<!--${'a licence '.repeat(900)}--!>`],
  ['a declaration', '<?xml version="1.0"?>'],
])('a document is laid out in the manner of today after %s', async (_, before) => {
  // In the oldest manner the class has both names.
  const html = `${before}<!doctype html><style>.Gone { display: none }</style><p class="gone">Here`;
  // With old layout rules class names ignore case, so .Gone would hide the paragraph and the sheet
  // would lack its text.
  expect((await sheets('manner', rendered(html))).join()).toContain('Here');
});

test('a document may name its parts like what waits for them', async () => {
  // A named image becomes a property of document and an id becomes one of window. Code that calls
  // document.querySelectorAll or reads a global isReady in this page would find the image instead.
  const html = `<img name="querySelectorAll" id="isReady" src="data:,"><h1>Named</h1>`;
  expect(await sheets('named', rendered(html))).toEqual([expect.stringContaining('Named')]);
});

test('a render that nobody wants any more leaves the program alone, whenever it ends', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warned.mockRestore());
  // Gives 1,800 paragraphs of over 600 characters each, so that the render takes long enough to be
  // interrupted.
  const long = lines(`${'many words '.repeat(60)}`).repeat(20);
  // The times are spread so that the abort can fall into different stages, from before the start
  // to near the end.
  for (const afterMs of [0, 50, 200, 400, 700, 1000, 1500]) {
    const signal = AbortSignal.timeout(afterMs);
    const { ok } = await rendered(long, {}, signal);
    // A quick computer may be done by then.
    expect(ok).toBe(!signal.aborted);
  }
  // Uses the same session as the aborted renders, and so shows that it still works.
  expect(await sheets('after', rendered('Still here'))).toHaveLength(1);
});
