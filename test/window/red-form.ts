import { PDFDocument, rgb, TextAlignment } from 'pdf-lib';

/** A PDF file with one sheet, which one red field fills, and its letters the field; `held`: unseen. */
export async function redForm(held = ''): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  pdf.context.register(pdf.context.stream(held));
  const field = pdf.getForm().createTextField('name');
  const place = { x: 0, y: 0, width: 400, height: 400, backgroundColor: rgb(1, 0, 0) };
  field.addToPage(pdf.addPage([400, 400]), place);
  field.setAlignment(TextAlignment.Center);
  field.setFontSize(400);
  return pdf.save();
}
