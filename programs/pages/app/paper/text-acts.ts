/*
 * Offers the menu entries for a text: printing, a PDF for the kept files or for the computer, and
 * copying with its look. Both PDF entries share one course, in which the text becomes a document,
 * the program turns that into a PDF as a running task, and the chosen road keeps the result. They
 * differ only in the kind of task and in that last step.
 */
import type { HtmlToPdfFailure } from '../../../../src/shared/contracts/html-to-pdf.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell, tellWhile } from '../desk/notices.tsx';
import { savedAt } from '../files/copies.ts';
import type { KeptFiles } from '../files/kept-files.ts';
import { saveToComputer } from '../files/save-copy.ts';
import { addAndTell } from '../files/tell-kept.ts';
import { isMainWindow, kelvora, savesDocuments } from '../program.ts';
import type { Task } from '../tasks/tasks.ts';
import { language, moment, momentInName, texts } from '../words.ts';
import { printText } from './printed.tsx';
import { nameOf, sheetOptions, textDocument } from './text-document.ts';

/** What can be done with a text besides writing it, as far as the program does it for this window. */
export function textActs(text: string, files: KeptFiles): readonly MenuEntry[] {
  const program = kelvora;
  // A blank text gives no entries at all, so the steps below can count on some content.
  if (!program || !savesDocuments || text.trim() === '') return [];
  const toFiles = { kind: 'adding', keep: addAndTell } as const;
  const toComputer = { kind: 'copy', keep: saveOutside } as const;
  const pdf = (road: PdfRoad) => () => void toPdf(text, program, files, road);
  const print = { name: texts.print, act: () => printText(text) };
  const copy = { name: texts.copyWithLook, act: () => copyWithLook(text, program) };
  return [
    print,
    { name: texts.pdfToFiles, act: pdf(toFiles) },
    { name: texts.pdfToComputer, act: pdf(toComputer) },
    ...(isMainWindow ? [copy] : []),
  ];
}

/** Other programs take it as it looks here. */
function copyWithLook(text: string, program: PageBridge) {
  // The lines go out free, without the fixed runs that paper gets, and the plain text goes along.
  program.copyHTML(textDocument(text, 'free'), text);
  tell(texts.textCopied);
}

/**
 * `kind` marks the task while the PDF is made; `keep` gets the finished PDF under its name.
 */
interface PdfRoad {
  readonly kind: Task['kind'];
  readonly keep: (files: KeptFiles, name: string, pdf: Blob) => Promise<unknown>;
}

async function toPdf(
  text: string,
  program: PageBridge,
  files: KeptFiles,
  { kind, keep }: PdfRoad,
): Promise<void> {
  // One moment serves both the foot of the sheet and the name, so the two agree.
  const now = new Date();
  // A text whose first line leaves nothing fit for a name, such as "...", is named by the moment
  // instead.
  const name = `${nameOf(text) || momentInName(now.getTime())}.pdf`;
  const options = sheetOptions(language, moment(now.toISOString()));
  const making = files.tasks.during(kind, [name], () =>
    program.htmlToPdf(textDocument(text), options),
  );
  const made = await tellWhile(texts.makingPdf, making);
  if (!made.ok) return tell(FAILURES[made.code]);
  await keep(files, name, new Blob([made.pdf], { type: 'application/pdf' }));
}

async function saveOutside(files: KeptFiles, name: string, pdf: Blob): Promise<void> {
  const path = await saveToComputer(name, pdf, files.tasks);
  // Without a path there is no place to tell of, so nothing is said here.
  if (path !== null) tell(savedAt(path));
}

/**
 * The type asks for a text for each failure code, so a new code does not compile until it has one.
 */
const FAILURES: Readonly<Record<HtmlToPdfFailure, string>> = {
  busy: texts.busy,
  too_large: texts.tooLarge,
  timeout: texts.pdfTooLate,
  render_failed: texts.notDone,
};
