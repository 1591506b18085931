import type { InterfaceLanguage } from '../interface-language.ts';

export const DOCUMENT_KINDS = Object.freeze(['terms', 'privacy'] as const);
export type DocumentKind = (typeof DOCUMENT_KINDS)[number];

/** What the card of the terms of use and the privacy notice is drawn from. */
export interface DocumentsScreen {
  readonly mode: 'first' | 'changed';
  readonly declined: boolean;
  readonly draftMark: string | null;
  readonly adultAge: number;
  readonly adultAgeBlank: string | null;
  readonly versions: Readonly<Record<DocumentKind, string>>;
  readonly reading: DocumentReading | null;
  readonly changed?: readonly DocumentKind[];
}

/** A whole document, as a card shows it. */
export interface DocumentReading {
  readonly kind: DocumentKind;
  readonly version: string;
  /** The language shown, which is English where the asked one has no text. */
  readonly language: InterfaceLanguage;
  readonly fallback: boolean;
  readonly blocks: readonly Block[];
  /** A link's number is its place here. */
  readonly links: readonly string[];
}

export type Run =
  | { readonly text: string }
  | { readonly bold: string }
  | { readonly italic: string }
  | { readonly link: number; readonly text: string; readonly address: string };
export type Runs = readonly Run[];

export type Block =
  | { readonly kind: 'p' | 'h1' | 'h2' | 'h3'; readonly runs: Runs }
  | { readonly kind: 'rule' }
  | {
      readonly kind: 'table';
      readonly header: readonly Runs[];
      readonly rows: readonly (readonly Runs[])[];
    }
  | { readonly kind: 'quote'; readonly paragraphs: readonly Runs[] }
  | {
      readonly kind: 'list';
      readonly ordered: boolean;
      readonly start: number;
      readonly items: readonly Runs[];
    };
