import type { HtmlToPdfFailure } from '../../../../src/shared/contracts/html-to-pdf.ts';
import type { PrintBridge } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell, tellWhile } from '../desk/notices.tsx';
import type { KeptFiles } from '../files/kept-files.ts';
import { savedAt, saveToComputer } from '../files/save-copy.ts';
import { addAndTell } from '../files/tell-kept.ts';
import { isMainWindow, kelvora, savesDocuments } from '../program.ts';
import { language, moment, momentInName, texts } from '../words.ts';
import { printText } from './printed-text.tsx';
import { nameOf, sheetOptions, textDocument } from './text-document.ts';

/** What can be done with a text besides writing it, as far as the program does it for this window. */
export function textActs(text: string, files: KeptFiles): readonly MenuEntry[] {
  const program = kelvora;
  if (!program || !savesDocuments || text.trim() === '') return [];
  const keepHere: Keep = (name, pdf) => addAndTell(files, name, pdf);
  const print = { name: texts.print, act: () => printText(text, program) };
  const copy = { name: texts.copyWithLook, act: () => copyWithLook(text, program) };
  return [
    ...(isMainWindow ? [print] : []),
    { name: texts.pdfToFiles, act: () => void toPdf(text, program, keepHere) },
    { name: texts.pdfToComputer, act: () => void toPdf(text, program, saveOutside) },
    ...(isMainWindow ? [copy] : []),
  ];
}

/** Other programs take it as it looks here. */
function copyWithLook(text: string, program: PageBridge) {
  program.copyHTML(textDocument(text));
  tell(texts.textCopied);
}

type Keep = (name: string, pdf: Blob) => Promise<void>;

async function toPdf(text: string, program: PrintBridge, keep: Keep): Promise<void> {
  const now = new Date();
  const options = sheetOptions(language, moment(now.toISOString()));
  const made = await tellWhile(texts.makingPdf, program.htmlToPdf(textDocument(text), options));
  if (!made.ok) return tell(FAILURES[made.code]);
  const name = nameOf(text) || momentInName(now.getTime());
  await keep(`${name}.pdf`, new Blob([made.pdf], { type: 'application/pdf' }));
}

async function saveOutside(name: string, pdf: Blob): Promise<void> {
  const path = await saveToComputer(name, pdf);
  if (path !== null) tell(savedAt(path));
}

const FAILURES: Readonly<Record<HtmlToPdfFailure, string>> = {
  busy: texts.busy,
  too_large: texts.tooLarge,
  timeout: texts.pdfTooLate,
  render_failed: texts.notDone,
};
