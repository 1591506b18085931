import type { AccountPort } from './access-ports.ts';
import type { PendingAccount } from './access-snapshot.ts';

/**
 * By what the person recognises the account that signed in, or null when nothing can be shown.
 * It is only shown: which account is bound stays the backend's decision.
 */
export async function shownAccount(
  account: AccountPort,
  accountId: string,
): Promise<Omit<PendingAccount, 'expiresAtMs'> | null> {
  const known = await account.signedInAs();
  if (!known.ok || known.value.accountId !== accountId) return null;
  if (known.value.maskedEmail) return { shownEmail: known.value.maskedEmail, shownName: null };

  const person = await account.whoSignedIn();
  if (!person.ok || person.value.accountId !== accountId || person.value.maskedEmail) return null;
  const name = person.value.displayName?.asText();
  return name !== undefined && isShownName(name) ? { shownEmail: null, shownName: name } : null;
}

const MOST_CODE_POINTS = 256;
/** Characters that are not seen, or that change how their neighbours are seen. */
const NOT_PLAIN_TEXT = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}]/u;

function isShownName(name: string): boolean {
  return /\S/u.test(name) && !NOT_PLAIN_TEXT.test(name) && [...name].length <= MOST_CODE_POINTS;
}
