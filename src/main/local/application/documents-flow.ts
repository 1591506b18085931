/*
 * Derives the documents card in the shared store from an acceptance record on disk and a few flags
 * held in memory. `load` reads the record once, and until it has finished `refresh` puts no card
 * into the store. Accepting and declining change the record or a flag and then call `refresh`,
 * which computes the whole card anew. Telling the account service is a separate step that works
 * from the same record and may come much later than the acceptance itself.
 */
import { join } from 'node:path';
import { isDiskFull } from '../../../shared/atomic-file.ts';
import {
  DOCUMENT_KINDS,
  type DocumentKind,
  type DocumentsScreen,
} from '../../../shared/contracts/documents-view.ts';
import type { Log } from '../../../shared/guarded.ts';
import { oneOf, record } from '../../../shared/strict-read.ts';
import type { LocalVimraAccountClient } from '../account/account-client.ts';
import { linkAddress, readingOf } from '../documents/document-reading.ts';
import {
  acceptanceOf,
  changedDocuments,
  DOCUMENTS_FILE,
  type DocumentsRecord,
  documentsNeeded,
  type documentsStore,
} from '../documents/documents-record.ts';
import { LOCAL_LEGAL_DOCUMENTS } from '../documents/legal-documents.ts';
import type { StateStore } from './state-store.ts';

interface DocumentsFlowPorts {
  readonly store: StateStore;
  readonly documents: typeof documentsStore;
  /** Holds the record, beside the vault. */
  readonly folder: string;
  /**
   * Asked anew at each sending, since the client may not exist yet when the flow is created.
   */
  readonly client: () => LocalVimraAccountClient | null;
  readonly openExternal: (address: string) => Promise<void>;
  readonly now: () => number;
  readonly log: Log;
}

export type DocumentsFlow = ReturnType<typeof createDocumentsFlow>;

/** The terms and the privacy notice: read, accepted or declined here, then told to the service. */
export function createDocumentsFlow(ports: DocumentsFlowPorts) {
  const { store, documents, client, now, log } = ports;
  const file = join(ports.folder, DOCUMENTS_FILE);
  // Null until `load` is done, and also after it when the file could not be read. The object is
  // replaced, not altered, which lets a sending notice a change by comparing references.
  let record: DocumentsRecord | null = null;
  let loaded = false;
  let declined = false;
  // Kept in memory alone and not reset during the run; `declined` above, by contrast, can be taken
  // back.
  let changedDeclined = false;
  let reading: DocumentKind | null = null;
  let sending = false;

  function refresh(): void {
    // Before loading, an unread record would look like one that holds no acceptance, so a language
    // change at that time must not bring up the card.
    const mode = loaded ? documentsNeeded(record, changedDeclined) : null;
    if (mode === null) {
      reading = null;
      declined = false;
    }
    store.set({ documents: mode && screenOf(mode) });
  }

  // The language is read here, at each drawing, so an open document follows a language change only
  // once `refresh` runs again.
  function screenOf(mode: 'first' | 'changed'): DocumentsScreen {
    const { draftMark, adultAge, adultAgeBlank, documents: shipped } = LOCAL_LEGAL_DOCUMENTS;
    const { terms, privacy } = shipped;
    return Object.freeze({
      mode,
      declined: mode === 'first' && declined,
      draftMark,
      adultAge,
      adultAgeBlank,
      versions: Object.freeze({ terms: terms.version, privacy: privacy.version }),
      reading: reading && readingOf(reading, store.current().language),
      ...(mode === 'changed' && { changed: Object.freeze(changedDocuments(record)) }),
    });
  }

  /** The documents card, as long as no document lies open on it. */
  const openCard = () => {
    // Null while a document is being read, which makes accepting and declining do nothing until it
    // is closed.
    const { documents: card } = store.current();
    return card && !card.reading ? card : null;
  };

  async function load(): Promise<void> {
    if (loaded) return;
    // Neither failure stops the start: leftovers that can't be removed stay, and an unreadable
    // record counts as none.
    await documents.removeStale(ports.folder).catch(() => {});
    record = await documents.read(file).catch(() => null);
    loaded = true;
    refresh();
  }

  async function acceptDocuments(choice: unknown): Promise<void> {
    const card = openCard();
    if (!card || card.declined || !isFullChoice(choice)) return;
    store.set({ busy: true, lastError: null });
    const accepted = acceptanceOf(store.current().language, new Date(now()));
    try {
      // The file comes before the memory: if writing fails, `record` is unchanged, the card stays
      // and the person can try again.
      await documents.write(file, accepted);
    } catch (error) {
      const code = isDiskFull(error) ? 'ENOSPC' : 'unexpected-failure';
      const lastError = Object.freeze({ code });
      store.set({ busy: false, lastError });
      return;
    }
    record = accepted;
    log('the documents were accepted on this computer');
    store.set({ busy: false });
    refresh();
    // Not awaited, because the acceptance already holds here and the card need not wait for the
    // service.
    void sendDocumentAcceptances();
  }

  async function declineDocuments(): Promise<void> {
    const card = openCard();
    if (!card) return;
    // A first refusal is not written to disk. The card stays, marked as declined, and takes no
    // acceptance until `closeDocument` clears the mark.
    if (card.mode === 'first') {
      declined = true;
      refresh();
      return;
    }
    if (record) {
      // The earlier acceptance stays in the record; only the refused versions are added to it.
      const refusing = Object.freeze({ ...record, declined: card.versions });
      await documents
        .write(file, refusing)
        .catch(() => log('the refusal of the new documents could not be recorded'));
      // Set even when the write failed, so the refusal holds at least for this run.
      record = refusing;
    }
    changedDeclined = true;
    refresh();
  }

  /** Runs again only at the next acceptance, confirmation or reading of the account. */
  async function sendDocumentAcceptances(): Promise<void> {
    const account = client();
    const told = record;
    if (!told?.accepted || !told.toSend || !account?.current() || sending) return;
    const { accepted } = told;
    // No await lies between the check of this flag and its setting, so two calls can't both send.
    sending = true;
    try {
      for (const kind of DOCUMENT_KINDS) {
        // One kind after the other. If the first is taken and the second refused, `toSend` stays
        // true and the next occasion sends both again.
        const answer = await account.acceptDocument(kind, accepted[kind].version);
        if (!answer.ok) {
          log(`the documents are not sent yet: ${answer.code}`);
          return;
        }
      }
      // What was accepted or declined meanwhile is told at the next occasion.
      if (record !== told) return;
      const sentAt = new Date(now()).toISOString();
      const sent = Object.freeze({ ...told, toSend: false, sentAt });
      await documents.write(file, sent);
      record = sent;
      log('the documents were sent to the account service');
    } catch {
      log('the documents are not sent yet: unexpected-failure');
    } finally {
      sending = false;
    }
  }

  function readDocument(kind: DocumentKind): void {
    if (!store.current().documents || !DOCUMENT_KINDS.includes(kind)) return;
    reading = kind;
    refresh();
  }

  // Also takes back a first refusal, so the question is asked again.
  function closeDocument(): void {
    reading = null;
    declined = false;
    refresh();
  }

  // The window names a link by its number only; the address is looked up for the document and
  // language now shown.
  async function openDocumentLink(number: number): Promise<void> {
    const shown = store.current().documents?.reading;
    const address = shown && linkAddress(shown.kind, shown.language, number);
    if (!address) return;
    await ports.openExternal(address).catch(() => log('a document link could not be opened'));
  }

  return Object.freeze({
    operations: Object.freeze({
      acceptDocuments,
      declineDocuments,
      readDocument,
      closeDocument,
      openDocumentLink,
      sendDocumentAcceptances,
    }),
    load,
    refresh,
  });
}

const isYes = oneOf([true]);
/**
 * Both answers have to be yes: `{ adult: true, accepted: false }` is ignored by `acceptDocuments`.
 */
export const isFullChoice = record({ adult: isYes, accepted: isYes });
