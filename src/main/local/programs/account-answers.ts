import { type Outcome, refused } from '../../../shared/coded-error.ts';
import {
  type AccountOp,
  type AccountReply,
  BACKEND_REFUSAL_CODES,
  type BackendRefusalCode,
  type ChannelCode,
  type CompletedSignIn,
  isSessionToken,
  LOCAL_SIGN_IN_AUDIENCE,
} from '../../../shared/contracts/account-messages.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import {
  type Fields,
  type Guard,
  isUuid,
  nullable,
  oneOf,
  readRecord,
  record,
  text,
  whole,
} from '../../../shared/strict-read.ts';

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
    return refused(readRecord(members, { code: isRefusalCode })?.code ?? INVALID);
  }
  const value = ok === true ? FORMS[op](members) : null;
  return value === null ? refused(INVALID) : deepFreeze({ ok: true, value });
}

const INVALID = 'LOCAL_ACCOUNT_ANSWER_INVALID';

const isRefusalCode = oneOf(BACKEND_REFUSAL_CODES);
const isHandle = text(43, { least: 43, pattern: /^[\w-]+$/ });

const isOrigin: Guard<string> = (value): value is string =>
  text(512)(value) && URL.canParse(value) && new URL(value).origin === value;

const isSession = record({
  token: isSessionToken,
  expiresAt: (value): value is string => text(64)(value) && !Number.isNaN(Date.parse(value)),
});

const DEVICES = {
  accountId: isUuid,
  deviceId: isUuid,
  previousDeviceId: nullable(isUuid),
};

const completedSignIn = (members: Fields): CompletedSignIn | null =>
  readRecord(members, {
    outcome: oneOf(['created', 'signed-in']),
    ...DEVICES,
    session: isSession,
  });

const FORMS: { readonly [Op in AccountOp]: (members: Fields) => AccountReply[Op] | null } =
  Object.freeze({
    status: members =>
      members.person === 'none'
        ? readRecord(members, { person: oneOf(['none']) })
        : readRecord(members, { person: oneOf(['bound']), accountId: isUuid, issuer: isOrigin }),
    challenge: members =>
      readRecord(members, {
        audience: oneOf([LOCAL_SIGN_IN_AUDIENCE]),
        windowJkt: isHandle,
        requestId: isHandle,
        expiresInSeconds: whole(1, 600),
      }),
    'sign-in': members => {
      if (members.outcome === 'pending') {
        return readRecord(members, {
          outcome: oneOf(['pending']),
          pendingId: isHandle,
          accountId: isUuid,
          deviceId: isUuid,
          expiresInSeconds: whole(1, 3600),
        });
      }
      return members.outcome === 'reconnected'
        ? readRecord(members, { outcome: oneOf(['reconnected']), ...DEVICES })
        : completedSignIn(members);
    },
    confirm: completedSignIn,
    cancel: members => readRecord(members, { cancelled: oneOf([true]) }),
    unlock: members => readRecord(members, { session: isSession }),
    lock: members => readRecord(members, { revoked: whole(0, 1_000_000) }),
  });
