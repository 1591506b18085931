import { PDFDocument, PDFString, rgb } from 'pdf-lib';
import { expect } from 'vitest';
import type { Window } from '../../src/platform/windows.ts';
import { watchPoint } from './watched-point.ts';

/** In points; the engine shows a sheet of this size with 40 pixels. */
const STRIP = 30;
/** The viewer's own bar, and what it leaves free below. */
const ABOVE = 60;

/** A PDF file with a red strip for each address, one below the other, which is a link all over. */
export async function linkedPdf(...addresses: readonly string[]): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const sheet = pdf.addPage([300, addresses.length * STRIP]);
  sheet.drawRectangle({ ...sheet.getSize(), color: rgb(1, 0, 0) });
  const links = addresses.toReversed().map((address, at) =>
    pdf.context.register(
      pdf.context.obj({
        ...{ Type: 'Annot', Subtype: 'Link', Border: [0, 0, 0] },
        Rect: [0, at * STRIP, 300, (at + 1) * STRIP],
        A: { S: 'URI', URI: PDFString.of(address) },
      }),
    ),
  );
  for (const link of links) sheet.node.addAnnot(link);
  return pdf.save();
}

/** Where the link stands on the screen, once the room of the window shows the file. */
export async function placeOfLink({ page, bounds }: Window, at: number) {
  const frame = 'document.querySelector(".file-viewer .view-box")';
  await expect.poll(() => page.value(`${frame} !== null`)).toBe(true);
  const place = `(({ left, top, width }) => [left + width / 2, top])(${frame}.getBoundingClientRect())`;
  const [left, top] = (await page.value(place)) as [number, number];
  const x = Math.round(bounds().x + left);
  const y = Math.round(bounds().y + top + ABOVE + (at + 0.5) * 40);
  const seen = watchPoint(x, y);
  await expect.poll(() => seen.at(-1)).toBe('#ff0000');
  return [x, y] as const;
}
