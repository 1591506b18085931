/*
 * Turns the raw members of a backend answer into a typed outcome: a frozen value, or a refusal
 * with a code. The ok member picks the path, and the reply reader of the operation judges what is
 * left.
 */
import { type Outcome, refused } from '../../../shared/coded-error.ts';
import {
  ACCOUNT_REPLIES,
  type AccountOp,
  type AccountReply,
  BACKEND_REFUSAL_CODES,
  type BackendRefusalCode,
  type ChannelCode,
} from '../../../shared/contracts/account-messages.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { type Fields, oneOf, readRecord } from '../../../shared/strict-read.ts';

export type AccountResult<Op extends AccountOp> = Outcome<
  { readonly value: AccountReply[Op] },
  BackendRefusalCode | ChannelCode
>;

/** Reads the backend's answer to one operation; one that breaks its form in anything is invalid. */
export function readAccountAnswer<Op extends AccountOp>(
  op: Op,
  { type: _, id: __, ok, ...members }: Fields,
): AccountResult<Op> {
  if (ok === false) {
    // A code outside the known list is not passed on; it becomes the invalid-answer code.
    return refused(readRecord(members, { code: isRefusalCode })?.code ?? INVALID);
  }
  // An ok that is neither true nor false, such as 1 or a missing one, gives null here and ends as
  // invalid.
  const value = ok === true ? REPLIES[op](members) : null;
  return value === null ? refused(INVALID) : deepFreeze({ ok: true, value });
}

const REPLIES: { readonly [Op in AccountOp]: (members: Fields) => AccountReply[Op] | null } =
  ACCOUNT_REPLIES;

const INVALID = 'LOCAL_ACCOUNT_ANSWER_INVALID';

const isRefusalCode = oneOf(BACKEND_REFUSAL_CODES);
