/*
 * Keeps a masked picture of the signed-in person in memory, so that repeated questions need no
 * request. The picture is tagged with the keeper's generation and is used only while that
 * generation lasts; otherwise the account is read again. An account that was read elsewhere can be
 * put in through keep.
 */
import type { AccountAnswer, SignedInPerson } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { Account } from '../service/answers/account-answers.ts';
import { maskEmailAddress } from '../service/mask-email-address.ts';
import { PersonText } from '../service/person-text.ts';
import { isShownAccountName } from '../service/plain-words.ts';
import type { ClientCore } from './client-core.ts';

export type ShownAccounts = ReturnType<typeof shownAccounts>;

/** Who is signed in, as the person may see it: kept in memory for the sign-in in force. */
export function shownAccounts(
  core: ClientCore,
  readAccount: () => Promise<AccountAnswer<Account>>,
) {
  const { keeper } = core;
  let shown: { readonly generation: number; readonly person: SignedInPerson } | null = null;

  function keep({ accountId, email, displayName, signupCompletedVia }: Account): SignedInPerson {
    const person = Object.freeze({
      accountId,
      maskedEmail: maskEmailAddress(email),
      way: signupCompletedVia ?? (core.record()?.signupCompletedVia || null),
      displayName: isShownAccountName(displayName) ? PersonText.of(displayName) : null,
    });
    // No one has to clear this when the sign-in changes: with a new generation the tag no longer
    // matches.
    shown = { generation: keeper.currentGeneration(), person };
    return person;
  }

  async function whoSignedIn(): Promise<AccountAnswer<SignedInPerson>> {
    if (core.closed()) return failed('closed');
    const accountId = core.record()?.accountId;
    if (accountId === undefined) return failed('not-signed-in');
    // Taken before the request and compared after it, so an answer that arrives after a change of
    // sign-in is neither kept nor shown.
    const generation = keeper.currentGeneration();
    if (shown?.generation === generation) return { ok: true, value: shown.person };
    const read = await readAccount();
    if (!read.ok) return read;
    if (core.closed()) return failed('closed');
    if (keeper.currentGeneration() !== generation) return failed('sign-in-superseded');
    // The generation is unchanged here, so another account's id can only be a wrong answer, not a
    // newer sign-in.
    if (read.value.accountId !== accountId) return failed('service-answer-invalid');
    return { ok: true, value: keep(read.value) };
  }

  return Object.freeze({
    keep,
    whoSignedIn,
    // Passes on only the id and the masked address, without the way or the display name.
    async signedInAs() {
      const answer = await whoSignedIn();
      if (!answer.ok) return answer;
      const { accountId, maskedEmail } = answer.value;
      return { ok: true, value: { accountId, maskedEmail } } as const;
    },
    forget() {
      shown = null;
    },
  });
}
