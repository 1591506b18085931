import { PDFDocument } from 'pdf-lib';

const LEVELS = 15;
const TIMES = 10;

/** A small PDF file with one sheet: a drawing of drawings, each of which draws the next ten times. */
export async function endlessSheet(): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const { context } = pdf;
  const BBox = [0, 0, 400, 400];
  let drawn = context.register(context.formXObject([], { BBox }));
  for (let level = 0; level < LEVELS; level += 1) {
    const content = '/Next Do '.repeat(TIMES);
    const about = {
      Type: 'XObject',
      Subtype: 'Form',
      BBox,
      Resources: { XObject: { Next: drawn } },
    };
    drawn = context.register(context.stream(content, about));
  }
  const page = pdf.addPage([400, 400]);
  page.node.newXObject('Next', drawn);
  page.node.addContentStream(context.register(context.stream('/Next Do')));
  return pdf.save();
}
