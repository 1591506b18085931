/*
 * Builds the confirmation of who signed in, in two steps: first from what the client holds
 * already, then with a name from the client's asynchronous answer. Because the second step waits,
 * it reads the store and the account again afterwards, and writes only while the confirmation
 * still stands for the same account.
 */
import { safely } from '../../../../shared/guarded.ts';
import type { LocalVimraAccountClient } from '../../account/account-client.ts';
import { showsWorkAccountNotice } from '../../account/service/account-ways.ts';
import type { WhoSignedIn } from '../application-state.ts';
import type { StateStore } from '../state-store.ts';
import { displayText } from './flow-records.ts';

const NAME_MAX_LENGTH = 256;

type Client = Pick<LocalVimraAccountClient, 'current' | 'whoSignedIn'>;

/** Who signed in, as far as this computer knows without asking the service. */
export function confirmWhoNow(client: Pick<Client, 'current'> | null): WhoSignedIn {
  const way = safely(() => client?.current()?.signupCompletedVia, null) || null;
  return Object.freeze({
    way,
    name: null,
    work: showsWorkAccountNotice(way),
    workNoticePassed: false,
  });
}

/** Adds the person's name to the confirmation, when it still is about the same account. */
export async function readConfirmName(store: StateStore, client: Client | null): Promise<void> {
  const accountInForce = () => safely(() => client?.current()?.accountId, undefined);
  const accountId = accountInForce();
  if (!client || accountId === undefined) return;
  const name = await nameOf(store, client, accountId);
  const { confirmWho, access } = store.current();
  if (!confirmWho || name === '' || access?.state !== 'confirm-account') return;
  // A name asked for under account A must not land on the card of account B, so the account is
  // compared once more.
  if (accountInForce() === accountId) {
    store.set({ confirmWho: Object.freeze({ ...confirmWho, name }) });
  }
}

async function nameOf(store: StateStore, client: Client, accountId: string): Promise<string> {
  try {
    const answer = await client.whoSignedIn();
    if (!answer.ok || answer.value.accountId !== accountId) return '';
    const { maskedEmail, displayName } = answer.value;
    const shownEmail = store.current().access?.pendingAccount?.shownEmail ?? null;
    if (maskedEmail !== shownEmail || !displayName) return '';
    // The cut comes after `displayText`, so the limit holds for the text as shown: 300 characters
    // become 256.
    return displayText(displayName.asText()).slice(0, NAME_MAX_LENGTH);
  } catch {
    return '';
  }
}
