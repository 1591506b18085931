import { PDFDocument, PDFName } from 'pdf-lib';

const COLOURS = { FunctionType: 2, Domain: [0, 1], C0: [1, 0, 0], C1: [0, 0, 1], N: 1 };
const SHADE = {
  ShadingType: 2,
  ColorSpace: 'DeviceRGB',
  Coords: [0, 0, 400, 400],
  Function: COLOURS,
};

/** A small PDF file with one sheet, each point of which is painted ten thousand times. */
export async function endlessSheet(): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const { context } = pdf;
  const { node } = pdf.addPage([400, 400]);
  node.normalizedEntries().Resources.set(PDFName.of('Shading'), context.obj({ Shade: SHADE }));
  node.addContentStream(context.register(context.stream('/Shade sh '.repeat(10_000))));
  return pdf.save();
}
