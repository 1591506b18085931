import type { PDFDocument, PDFRef } from 'pdf-lib';
import type { Page } from '../../../platform/pages.ts';
import { type Guarded, listOf, record, text, whole } from '../../../shared/strict-read.ts';

/** A document from outside may hold any number of headings, each named by as much as it likes. */
const MOST_HEADINGS = 2000;
const LONGEST_NAME = 1000;
const LONGEST_TITLE = 200;
const isHeadings = listOf(
  record({
    /** What the printed document calls the place. */
    name: text(LONGEST_NAME),
    title: text(LONGEST_TITLE),
    level: whole(1, 6),
  }),
);
export type Headings = Guarded<typeof isHeadings>;

/** The engine writes down the places of whatever is linked to, wherever the link stands. */
const LINK_HEADINGS = `(() => {
  const head = document.querySelector('head');
  const headings = [...document.querySelectorAll('h1, h2, h3, h4, h5, h6')];
  return headings.slice(0, ${MOST_HEADINGS}).flatMap((heading, place) => {
    const isFound = document.getElementById(heading.id) === heading;
    // Of two places with one name, only the first is ever found.
    if (!isFound) heading.id = 'heading-of-outline-' + place;
    const link = document.createElement('a');
    link.href = '#' + encodeURIComponent(heading.id);
    const name = link.hash.slice(1);
    const title = heading.textContent.replace(/\\s+/g, ' ').trim().slice(0, ${LONGEST_TITLE});
    if (title === '' || name.length > ${LONGEST_NAME}) return [];
    head.append(link);
    return { name, title, level: Number(heading.tagName[1]) };
  });
})()`;

/** Before the document is printed. One whose parts get in the way has no outline. */
export async function linkHeadings(page: Page): Promise<Headings> {
  const headings = await page.value(LINK_HEADINGS).catch(() => null);
  return isHeadings(headings) ? headings : [];
}

interface Entry {
  readonly ref: PDFRef;
  /** 0: the outline itself. */
  readonly level: number;
  readonly title: string;
  readonly name: string;
  readonly inside: Entry[];
}

/** Lists the headings beside the document, each inside the one that it belongs to. */
export async function addOutline(pdf: PDFDocument, headings: Headings): Promise<void> {
  const { PDFDict, PDFHexString, PDFName } = await import('pdf-lib');
  const { catalog, context } = pdf;
  const places = catalog.lookupMaybe(PDFName.of('Dests'), PDFDict);
  const outline: Entry = { ref: context.nextRef(), level: 0, title: '', name: '', inside: [] };
  const path = [outline];
  for (const heading of headings) {
    // One that is not seen has no place.
    if (!places?.has(PDFName.of(heading.name))) continue;
    const entry = { ...heading, ref: context.nextRef(), inside: [] };
    while ((path.at(-1) ?? outline).level >= entry.level) path.pop();
    path.at(-1)?.inside.push(entry);
    path.push(entry);
  }
  if (outline.inside.length === 0) return;

  /** Answers how many entries it holds. */
  function write({ ref, inside }: Entry, own: Record<string, PDFRef | object> = {}): number {
    let count = inside.length;
    for (const [place, entry] of inside.entries()) {
      const [before, after] = [inside[place - 1], inside[place + 1]];
      count += write(entry, {
        Title: PDFHexString.fromText(entry.title),
        Dest: PDFName.of(entry.name),
        Parent: ref,
        ...(before && { Prev: before.ref }),
        ...(after && { Next: after.ref }),
      });
    }
    const [first, last] = [inside[0], inside.at(-1)];
    const held = first && last && { First: first.ref, Last: last.ref, Count: count };
    context.assign(ref, context.obj({ ...own, ...held }));
    return count;
  }
  write(outline);
  catalog.set(PDFName.of('Outlines'), outline.ref);
}
