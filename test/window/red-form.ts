import { execFileSync } from 'node:child_process';
import { PDFDocument, rgb, TextAlignment } from 'pdf-lib';
import { expect } from 'vitest';
import { watchPoint } from './watched-point.ts';

const FIELD = 'name';

/** A PDF file with one sheet, which one red field fills, and its letters the field. */
export async function redForm(): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const field = pdf.getForm().createTextField(FIELD);
  const place = { x: 0, y: 0, width: 400, height: 400, backgroundColor: rgb(1, 0, 0) };
  field.addToPage(pdf.addPage([400, 400]), place);
  field.setAlignment(TextAlignment.Center);
  field.setFontSize(400);
  return pdf.save();
}

/** Writes an `I` into it, where it is seen at this point. */
export async function writeIn(
  point: readonly [x: number, y: number],
  xdotool: (...words: readonly (string | number)[]) => string,
) {
  const seen = watchPoint(...point);
  // The engine's viewer may not hear the first click yet. A second letter would leave the middle free.
  const write = () => {
    const isWritten = seen.at(-1) === '#000000';
    if (!isWritten) xdotool('mousemove', ...point, 'click', 1, 'key', 'ctrl+a', 'type', 'I');
    return isWritten;
  };
  await expect.poll(write, { interval: 1000 }).toBe(true);
}

export async function writtenIn(form: Uint8Array | undefined): Promise<string | undefined> {
  const pdf = await PDFDocument.load(form ?? '');
  return pdf.getForm().getTextField(FIELD).getText();
}

/** How far from the left its letters begin, in this part of its height from above. */
export function firstInk(form: Uint8Array | undefined, part: number): number | undefined {
  const size = 100;
  const options = ['-gray', '-scale-to', String(size), '-singlefile'];
  const drawn = execFileSync('pdftoppm', options, { input: form ?? '' }).subarray(-size * size);
  const isInk = (column: number) =>
    Array.from({ length: size * part }, (_, row) => drawn[row * size + column]).includes(0);
  return Array.from({ length: size }, (_, column) => column).find(isInk);
}
