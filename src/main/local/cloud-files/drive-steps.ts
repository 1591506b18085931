/*
 * Runs the browser steps for cloud files: signing in to OneDrive and picking files at Google. Each
 * method first asks atStart whether it may begin, then does its round inside inBrowser and hands
 * what it brought to keep. The callback given to keep compares the new record with the account
 * held at that moment and returns either the record to store or a word of refusal.
 */
import { type Outcome, refusedBecause } from '../../../shared/coded-error.ts';
import {
  type ConnectionProvider,
  MICROSOFT_PERSONAL_DIRECTORY_ID,
} from '../../../shared/contracts/connection-providers.ts';
import type { TokenAsk } from '../connections/channel/common-messages.ts';
import type { ConnectionGround } from '../connections/connection-channel.ts';
import type { ConnectionCode } from '../connections/connection-codes.ts';
import type { StoredAccount } from '../connections/stored/stored-account.ts';
import type { FilesAsk, FilesReply } from './files-channel-messages.ts';
import type { FilesSettings } from './files-provider-settings.ts';
import { filesFactsOf } from './files-record.ts';
import { runGooglePick } from './google-pick.ts';
import { runOneDriveConnect } from './onedrive-connect.ts';

/** What the person does in their browser: signing in to OneDrive, or picking files at Google. */
export function driveSteps(
  { inBrowser, refuse, atStart, keep, read }: ConnectionGround<StoredAccount, TokenAsk>,
  { microsoft, google }: Pick<FilesSettings, ConnectionProvider>,
) {
  /** The directory of the connected work account, in which others share files with it. */
  async function sharingDirectory(): Promise<
    Outcome<{ readonly directoryId: string | null }, ConnectionCode>
  > {
    const provider = 'microsoft';
    const held = await read(provider);
    // Null is kept apart from an account that is not connected: it is refused as a key store that
    // is unavailable.
    if (held === null) return refuse(provider, KEY_STORE_AWAY);
    if (held.kind !== 'ok') return refuse(provider, NOT_CONNECTED);
    const { directoryId } = held.record;
    // A personal account has no organisation's directory in which others could share files with
    // it.
    if (directoryId === MICROSOFT_PERSONAL_DIRECTORY_ID) return refuse(provider, NOT_AT_WORK);
    // Reading took its time, in which the workspace may have been locked.
    return atStart(provider, null) ?? { ok: true, directoryId };
  }

  return Object.freeze({
    async connect(ask: FilesAsk<'connect'>, limitAtMs: number): Promise<FilesReply<'connect'>> {
      const { provider, grant } = ask;
      const refusal = atStart(provider, missingFor(microsoft));
      if (refusal) return refusal;
      // 'own' may sign in at any directory, while 'shared' needs the one of the work account
      // already connected. This is settled before inBrowser is called.
      const place = grant === 'own' ? ANY_DIRECTORY : await sharingDirectory();
      if (!place.ok) return place;

      return inBrowser(ask, limitAtMs, async options => {
        const { directoryId } = place;
        const brought = await runOneDriveConnect(microsoft, { grant, directoryId }, options);
        if (!brought.ok) return refuse(provider, brought);
        const { record } = brought.value;
        // With nothing held, 'own' stores the new record but 'shared' is refused, as the account
        // may have gone since sharingDirectory read it. The same account is renewed. If B is
        // brought while A is held, 'own' gives 'account-exists' where A is connected; any other
        // case gives 'other-account'.
        const kept = await keep(brought.value, options.signal, held => {
          if (held === null) return grant === 'own' ? record : 'not-connected';
          const isInTheWay = grant === 'own' && held.state === 'connected';
          return renewed(held, record) ?? (isInTheWay ? 'account-exists' : 'other-account');
        });
        return kept.ok ? { ok: true, account: filesFactsOf(kept.record) } : kept;
      });
    },

    async pick(ask: FilesAsk<'pick'>, limitAtMs: number): Promise<FilesReply<'pick'>> {
      const { provider, mimeTypes } = ask;
      const refusal = atStart(provider, missingFor(google));
      if (refusal) return refusal;

      return inBrowser(ask, limitAtMs, async options => {
        const brought = await runGooglePick(google, { ...options, mimeTypes });
        if (!brought.ok) return refuse(provider, brought);
        const { record, pickedFileIds, pickedFileIdsOverLimit: more } = brought.value;
        const kept = await keep(brought.value, options.signal, held =>
          held === null ? record : (renewed(held, record) ?? 'other-account'),
        );
        if (!kept.ok) return kept;
        const picked = { ok: true, account: filesFactsOf(kept.record), pickedFileIds } as const;
        // A zero has to be left out, since the reader of this reply accepts pickedFileIdsOverLimit
        // only from 1 up.
        if (more === 0) return picked;
        options.log({
          event: 'connect-completed',
          provider,
          code: 'picked-over-limit',
          count: more,
        });
        return { ...picked, pickedFileIdsOverLimit: more };
      });
    },
  });
}

/** A personal account too. */
const ANY_DIRECTORY = Object.freeze({ ok: true, directoryId: null });

const KEY_STORE_AWAY = refusedBecause('LOCAL_FILES_NOT_READY', 'keystore-unavailable');
const NOT_CONNECTED = refusedBecause('LOCAL_FILES_NOT_CONNECTED', 'not-connected');
const NOT_AT_WORK = refusedBecause('LOCAL_FILES_REQUEST_INVALID', 'personal-account');

/**
 * Null means that nothing is missing. `offered` decides first, and the client id only chooses the
 * reason for a refusal.
 */
function missingFor({ offered, clientId }: FilesSettings[ConnectionProvider]): string | null {
  if (offered) return null;
  return clientId === '' ? 'client-not-registered' : 'provider-not-offered';
}

/** What the account now grants, connected since it first was; null for another account. */
function renewed(held: StoredAccount, record: StoredAccount): StoredAccount | null {
  // Both ids must match, so the same account id in another directory counts as another account.
  // Everything but connectedAt comes from the new record.
  const isSame = held.accountId === record.accountId && held.directoryId === record.directoryId;
  return isSame ? Object.freeze({ ...record, connectedAt: held.connectedAt }) : null;
}
