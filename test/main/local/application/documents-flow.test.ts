/*
 * Drives the documents flow against a played account, a manual clock and a record held in memory,
 * and reads the outcome from the card in the state store and from that record. An operation goes
 * through the flow, which writes the record and changes the card; the tests compare both, because
 * a failed write must leave the card open. Sending acceptances to the service is a separate call,
 * made after sign-in.
 */
import { describe, expect, it, vi } from 'vitest';
import { createDocumentsFlow } from '../../../../src/main/local/application/documents-flow.ts';
import { createStateStore } from '../../../../src/main/local/application/state-store.ts';
import {
  acceptanceOf,
  type DocumentsRecord,
} from '../../../../src/main/local/documents/documents-record.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { playedAccount } from '../../../support/played-account.ts';

const BOTH = { adult: true, accepted: true };

/**
 * Passing null plays a computer where nothing was accepted yet; passing a record plays a later
 * start that finds it.
 */
async function make(kept: DocumentsRecord | null = null) {
  const clock = manualClock();
  const store = createStateStore({ language: 'he', folderRoad: false, clock });
  const account = playedAccount({ clock });
  const disk = { record: kept };
  // A spy, so a test can queue one failure with `mockRejectedValueOnce`. The queued failure
  // replaces this body for that call, and `disk.record` then keeps its old value.
  const write = vi.fn(async (_: string, record: DocumentsRecord) => {
    disk.record = record;
  });
  const openExternal = vi.fn(async () => {});
  const flow = createDocumentsFlow({
    store,
    documents: { read: async () => disk.record, write, removeStale: async () => {} },
    folder: '/profile/local',
    client: () => account,
    openExternal,
    now: clock.now,
    log: () => {},
  });
  // Tests look at the card as soon as `make` returns, so the record has to be loaded before that.
  await flow.load();
  return { flow, account, disk, write, store, card: () => store.current().documents };
}

/** Accepted here once, of which one document has a newer version now. */
function olderTerms(): DocumentsRecord {
  // Starts from an acceptance of the current documents and swaps the version of the terms alone,
  // so a correct comparison reports `['terms']` and leaves privacy out.
  const record = acceptanceOf('en', new Date(0));
  // Narrows the type for the lines below; `accepted` may be missing in a record.
  if (!record.accepted) throw new Error('not accepted');
  const { terms, privacy } = record.accepted;
  return { ...record, accepted: { terms: { ...terms, version: 'local-0-9' }, privacy } };
}

describe('the documents', () => {
  it('are accepted with both ticks and told to the service once signed in', async () => {
    const { flow, account, disk, card } = await make();
    expect(card()).toMatchObject({ mode: 'first', declined: false });
    await flow.operations.acceptDocuments({ adult: true, accepted: false });
    // Both ticks are set here, yet the extra key makes the input invalid. Neither this nor the
    // half-ticked call before it may reach the disk.
    await flow.operations.acceptDocuments({ ...BOTH, more: 1 });
    expect(disk.record).toBeNull();
    await flow.operations.acceptDocuments(BOTH);
    expect(card()).toBeNull();
    // The language comes from the store, which `make` starts in Hebrew. `toSend` is true because
    // accepting happens before anyone signs in.
    expect(disk.record).toMatchObject({ toSend: true, accepted: { terms: { language: 'he' } } });
    await account.signIn();
    // The refusal holds for one call. `toSend` therefore survives the first attempt, and the
    // second attempt clears it and notes `sentAt`.
    account.refuseNext('acceptDocument', { ok: false, code: 'document-not-published' });
    await flow.operations.sendDocumentAcceptances();
    expect(disk.record?.toSend).toBe(true);
    await flow.operations.sendDocumentAcceptances();
    expect(disk.record).toMatchObject({ toSend: false, sentAt: expect.any(String) });
  });

  it.each([
    ['ENOSPC', 'ENOSPC'],
    ['EIO', 'unexpected-failure'],
  ])(
    'stay open if saving the acceptance fails with %s, and can then be accepted again',
    async (code, shown) => {
      const { flow, write, store, card } = await make();
      write.mockRejectedValueOnce(Object.assign(new Error(), { code }));
      await flow.operations.acceptDocuments(BOTH);
      expect([store.current().lastError, card()?.mode]).toEqual([{ code: shown }, 'first']);
      await flow.operations.acceptDocuments(BOTH);
      // The second attempt succeeds, which must clear the old error as well as close the card.
      expect([store.current().lastError, card()]).toEqual([null, null]);
    },
  );

  it('stop a first run that declines them, until they are read again', async () => {
    const { flow, write, card } = await make();
    await flow.operations.declineDocuments();
    expect(card()?.declined).toBe(true);
    // Valid input, but ignored while `declined` is true. Closing the document lifts that state,
    // and the spy confirms that nothing was written in between.
    await flow.operations.acceptDocuments(BOTH);
    flow.operations.closeDocument();
    expect(card()?.declined).toBe(false);
    expect(write).not.toHaveBeenCalled();
  });

  it('ask again after a change, which may be declined for this run', async () => {
    const { flow, disk, card } = await make(olderTerms());
    expect(card()).toMatchObject({ mode: 'changed', changed: ['terms'] });
    await flow.operations.declineDocuments();
    expect(card()).toBeNull();
    // Declining a change is stored with the version declined, but a new flow over the same record
    // asks again: it holds for one run.
    expect(disk.record?.declined?.terms).toBe('local-1-0');
    expect((await make(disk.record)).card()?.mode).toBe('changed');
  });

  it('stay open when the acceptance cannot be kept', async () => {
    const { flow, write, store, card } = await make();
    write.mockRejectedValueOnce(new Error('disk'));
    await flow.operations.acceptDocuments(BOTH);
    expect(store.current()).toMatchObject({
      busy: false,
      lastError: { code: 'unexpected-failure' },
    });
    expect(card()?.mode).toBe('first');
  });

  it('are read in the language of the moment', async () => {
    const { flow, store, card } = await make();
    flow.operations.readDocument('terms');
    store.set({ language: 'en' });
    flow.refresh();
    // `make` starts in Hebrew, so English here can come just from the change of language and the
    // refresh after it.
    expect(card()?.reading).toMatchObject({ kind: 'terms', language: 'en' });
    // The same call sets `declined` in the first-run test above. With a document open for reading
    // it must not.
    await flow.operations.declineDocuments();
    expect(card()?.declined).toBe(false);
    await settled();
  });
});
