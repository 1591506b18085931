/*
 * Reads, checks and writes the record of which document versions were accepted on this computer,
 * and works out from it whether to ask again. A file becomes a record only through guards; a fault
 * in the acceptance gives null, which `documentsNeeded` treats like a first start. `acceptanceOf`
 * makes a fresh record in memory only, so it lasts once it is passed to the store's `write`.
 */
import { readFile } from 'node:fs/promises';
import { removeStaleTemporaryFiles, writeFileAtomic } from '../../../shared/atomic-file.ts';
import { DOCUMENT_KINDS, type DocumentKind } from '../../../shared/contracts/documents-view.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { type InterfaceLanguage, isInterfaceLanguage } from '../../../shared/interface-language.ts';
import {
  type Guard,
  hexOf,
  isAnything,
  isBoolean,
  isRecord,
  isString,
  oneOf,
  parseJson,
  readMembers,
  stringOf,
  text,
} from '../../../shared/strict-read.ts';
import { textOf } from './document-reading.ts';
import { LOCAL_LEGAL_DOCUMENTS } from './legal-documents.ts';

export const DOCUMENTS_FILE = 'documents.json';
/**
 * A file with another format string reads as null, so changing this makes everyone accept anew.
 */
const FORMAT = 'vimra-local-documents/1';

type Acceptance = NonNullable<ReturnType<typeof acceptedEntry>>;

export interface DocumentsRecord {
  readonly format: typeof FORMAT;
  readonly accepted: Readonly<Record<DocumentKind, Acceptance>> | null;
  /** The account service has yet to hear of the acceptance. */
  readonly toSend: boolean;
  readonly sentAt?: string;
  readonly declined?: Readonly<Record<DocumentKind, string>>;
}

/** What the application keeps this computer's acceptance in. */
export const documentsStore = Object.freeze({
  read: readDocumentsRecord,
  write: writeDocumentsRecord,
  removeStale: (folder: string): Promise<unknown> =>
    removeStaleTemporaryFiles(folder, [DOCUMENTS_FILE]),
});

/** Null for a file that cannot be read in full trust: the person is then asked again. */
export async function readDocumentsRecord(file: string): Promise<DocumentsRecord | null> {
  try {
    // Reading and checking both stay inside the try, so a missing file ends as null just like a
    // broken one.
    return documentsRecordOf(parseJson(await readFile(file, 'utf8')));
  } catch {
    return null;
  }
}

async function writeDocumentsRecord(file: string, record: DocumentsRecord): Promise<void> {
  await writeFileAtomic(file, `${JSON.stringify(record, null, 1)}\n`);
}

const isMoment: Guard<string> = (value): value is string =>
  isString(value) && !Number.isNaN(Date.parse(value));

/**
 * What `acceptanceOf` makes must pass these guards when read back: a version with a dot, such as
 * 1.0, would be written but leave the record unreadable.
 */
const ACCEPTANCE = {
  version: text(32, { pattern: /^[a-z0-9-]+$/ }),
  language: isInterfaceLanguage,
  sha256: hexOf(32),
  at: isMoment,
  adult: oneOf([true]),
};

function acceptedEntry(value: unknown) {
  return readMembers(value, ACCEPTANCE);
}

function documentsRecordOf(value: unknown): DocumentsRecord | null {
  const read = readMembers(value, {
    format: oneOf([FORMAT]),
    accepted: isAnything,
    toSend: isBoolean,
  });
  if (!read || !isRecord(value)) return null;
  const accepted = bothOf(read.accepted, acceptedEntry);
  // A stored null is valid and means that nothing was accepted; a null that comes from a broken or
  // half-filled value refuses the whole record.
  if (accepted === null && read.accepted !== null) return null;
  // Less strict than the acceptance: a damaged `declined` is merely left out.
  const declined = bothOf(value.declined, stringOf);
  return deepFreeze({
    format: FORMAT,
    accepted,
    toSend: read.toSend,
    ...(isString(value.sentAt) ? { sentAt: value.sentAt } : {}),
    ...(declined === null ? {} : { declined }),
  });
}

function bothOf<T>(
  value: unknown,
  read: (member: unknown) => T | null,
): Record<DocumentKind, T> | null {
  if (!isRecord(value)) return null;
  const [terms, privacy] = [read(value.terms), read(value.privacy)];
  return terms === null || privacy === null ? null : { terms, privacy };
}

/** What must be asked before the workspace opens; a change declined in this run waits for the next. */
export function documentsNeeded(
  record: DocumentsRecord | null,
  declinedThisRun = false,
): 'first' | 'changed' | null {
  // Tested before the decline, so declining never spares someone who has accepted nothing from
  // being asked.
  if (!record?.accepted) return 'first';
  return declinedThisRun || changedDocuments(record).length === 0 ? null : 'changed';
}

export function changedDocuments(record: DocumentsRecord | null): readonly DocumentKind[] {
  const { documents } = LOCAL_LEGAL_DOCUMENTS;
  // Versions alone are compared, not hashes. Without a record every kind counts as changed, since
  // undefined equals no version.
  return DOCUMENT_KINDS.filter(
    kind => record?.accepted?.[kind].version !== documents[kind].version,
  );
}

export function acceptanceOf(language: InterfaceLanguage, at: Date): DocumentsRecord {
  const entry = (kind: DocumentKind): Acceptance => {
    // This may be the English fallback, so language and hash are taken from the text found, not
    // from the language asked for.
    const shown = textOf(kind, language);
    return {
      version: LOCAL_LEGAL_DOCUMENTS.documents[kind].version,
      language: shown.language,
      sha256: shown.text.sha256,
      at: at.toISOString(),
      adult: true,
    };
  };
  return deepFreeze({
    format: FORMAT,
    accepted: { terms: entry('terms'), privacy: entry('privacy') },
    toSend: true,
  });
}
