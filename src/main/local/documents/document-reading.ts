/*
 * Builds the parsed form of a document once per kind and asked language and keeps it in memory.
 * Where the asked language has no text, the English one is used, and the reading names the
 * language really shown. A link number is looked up in that same kept reading, so numbers and
 * addresses stay in step.
 */
import type { DocumentKind, DocumentReading } from '../../../shared/contracts/documents-view.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { documentBlocksOf } from './document-blocks.ts';
import { LOCAL_LEGAL_DOCUMENTS } from './legal-documents.ts';

const readings = new Map<string, DocumentReading>();

export function readingOf(kind: DocumentKind, language: InterfaceLanguage): DocumentReading {
  const key = `${kind}:${language}`;
  const kept = readings.get(key) ?? read(kind, language);
  readings.set(key, kept);
  return kept;
}

function read(kind: DocumentKind, asked: InterfaceLanguage): DocumentReading {
  const { text, language, fallback } = textOf(kind, asked);
  const { version } = LOCAL_LEGAL_DOCUMENTS.documents[kind];
  const links: string[] = [];
  const blocks = documentBlocksOf(text.text, links);
  return Object.freeze({ kind, version, language, fallback, blocks, links: Object.freeze(links) });
}

export function textOf(kind: DocumentKind, language: InterfaceLanguage) {
  const { texts } = LOCAL_LEGAL_DOCUMENTS.documents[kind];
  const text = texts[language];
  return text === undefined
    ? ({ text: texts.en, language: 'en', fallback: true } as const)
    : { text, language, fallback: false };
}

/** The address behind a link that a window names by number alone; null for any other number. */
export function linkAddress(
  kind: DocumentKind,
  language: InterfaceLanguage,
  number: number,
): string | null {
  // Fractions, NaN and negatives end here; a number past the last link finds undefined below and
  // gives null too.
  if (!Number.isSafeInteger(number) || number < 0) return null;
  const address = readingOf(kind, language).links[number];
  if (!address?.startsWith('https://')) return null;
  return textOf(kind, language).text.text.includes(`(${address})`) ? address : null;
}
