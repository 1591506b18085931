/*
 * Gathers the bundled texts of both documents into one deeply frozen object, with a version for
 * each document and a hash for each text. It is built while the module loads; readings take text
 * and version from it, and acceptances record version and hash.
 */
import type { DocumentKind } from '../../../shared/contracts/documents-view.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { sha256Hex } from '../../../shared/sha256.ts';
import { PRIVACY_AR } from './texts/privacy-ar.ts';
import { PRIVACY_EN } from './texts/privacy-en.ts';
import { PRIVACY_HE } from './texts/privacy-he.ts';
import { TERMS_AR } from './texts/terms-ar.ts';
import { TERMS_EN } from './texts/terms-en.ts';
import { TERMS_HE } from './texts/terms-he.ts';

type DocumentText = ReturnType<typeof digested>;

interface LegalDocument {
  /** A new version asks everyone to accept again; a mended comma keeps the old one. */
  readonly version: string;
  /**
   * English is required because `textOf` falls back to it; other languages may be absent.
   */
  readonly texts: { readonly en: DocumentText } & {
    readonly [Language in InterfaceLanguage]?: DocumentText;
  };
}

interface LegalDocuments {
  /** What a draft says of itself above its text; null in what is shipped. */
  readonly draftMark: string | null;
  readonly adultAge: number;
  readonly adultAgeBlank: string | null;
  readonly documents: Readonly<Record<DocumentKind, LegalDocument>>;
}

export const LOCAL_LEGAL_DOCUMENTS: LegalDocuments = deepFreeze({
  draftMark: null,
  adultAge: 18,
  adultAgeBlank: null,
  documents: {
    terms: {
      version: 'local-1-0',
      texts: { en: digested(TERMS_EN), he: digested(TERMS_HE), ar: digested(TERMS_AR) },
    },
    privacy: {
      version: 'local-1-0',
      texts: { en: digested(PRIVACY_EN), he: digested(PRIVACY_HE), ar: digested(PRIVACY_AR) },
    },
  },
});

/**
 * Must stay a hoisted function declaration, since the constant above calls it while the module
 * loads. The hash covers the exact text, so a mended comma changes it though the version stays.
 */
function digested(text: string) {
  return { sha256: sha256Hex(text), text };
}
