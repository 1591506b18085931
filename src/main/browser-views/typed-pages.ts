import type { KeyStore } from '../../platform/key-store.ts';
import { safely } from '../../shared/guarded.ts';
import type { SettingsStores, StoreOptions } from '../page-gate/settings-stores.ts';
import { isWebsite, type ViewRecord } from './view-record.ts';

/** A sealed text for each view that has one, by its id. */
export const TYPED_STORE: StoreOptions = Object.freeze({ name: 'typed-pages' });

/** There the page's scripts know of more than its fields. */
const HAS_EDITOR = "document.querySelector('[contenteditable], iframe') !== null";

export type TypedPages = ReturnType<typeof createTypedPages>;

/** What was typed in pages from outside outlasts the program. */
export function createTypedPages(stores: Pick<SettingsStores, 'open'>, keyStore: KeyStore) {
  const store = () => stores.open(TYPED_STORE);
  /**
   * Sealed before each text. The key store opens it for every workspace here: whoever finds this one
   * locked could begin another, and put the text under the id of a view there.
   */
  const ownerOf = (id: string) => `${id}\n`;
  /** Empty: nothing, or nothing that opens here. */
  const of = (id: string) =>
    safely(() => {
      const sealed = store().get(id);
      // The system may ask the person to open its key store.
      const text = sealed === undefined ? '' : keyStore.open(Buffer.from(String(sealed), 'base64'));
      return text.startsWith(ownerOf(id)) ? text.slice(ownerOf(id).length) : '';
    }, '');

  async function keepOne({ id, view: { page } }: ViewRecord) {
    const typed = await page.typed(id);
    // One that cannot say it just now keeps what it said before. Another has been closed meanwhile.
    if (typed === null || typed === of(id) || page.isDestroyed()) return;
    if (typed === '') store().delete(id);
    else store().set(id, Buffer.from(keyStore.seal(ownerOf(id) + typed)).toString('base64'));
  }

  return Object.freeze({
    of,
    keep: (records: readonly ViewRecord[]) =>
      Promise.allSettled(records.filter(isWebsite).map(keepOne)),
    /** Whether all that was typed there is there again in a view that takes its place. */
    async comesBack(record: ViewRecord) {
      const { page } = record.view;
      page.noteFields();
      await keepOne(record);
      return of(record.id) !== '' && (await page.value(HAS_EDITOR, { apart: true })) === false;
    },
    forget: (id: string) => safely(() => store().delete(id), undefined),
    forgetAll: () => safely(() => store().clear(), undefined),
  });
}
