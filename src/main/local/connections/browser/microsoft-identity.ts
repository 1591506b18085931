import { stringOf } from '../../../../shared/strict-read.ts';
import { type ExpectedToken, isGuid, ownClaimsOf } from '../../account/browser/id-token.ts';
import { microsoftIssuer } from '../providers/provider-addresses.ts';
import { MAX_ID_TOKEN_CHARS } from '../tokens/token-answer.ts';

/** Who a Microsoft account is, by the identity token that came with its tokens. */
export function readMicrosoftIdToken(
  idToken: unknown,
  { loginOrigin, ...expected }: ExpectedToken & { readonly loginOrigin: string },
  nowSeconds: number,
) {
  const claims = ownClaimsOf(idToken, expected, nowSeconds, MAX_ID_TOKEN_CHARS);
  if (claims === null) return null;
  const { tid, oid, iss } = claims;
  if (!isGuid(tid) || !isGuid(oid) || iss !== microsoftIssuer(loginOrigin, tid)) return null;
  return Object.freeze({
    accountId: oid.toLowerCase(),
    directoryId: tid.toLowerCase(),
    /** Nobody vouches for it: it may be no address at all. */
    suggestedAddress: stringOf(claims.email) ?? stringOf(claims.preferred_username),
    name: stringOf(claims.name),
  });
}
