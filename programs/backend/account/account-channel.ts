/*
 * Takes account requests from the port, calls the matching account operation and posts the answer
 * under the request's id. A message passes checks of its type, its id, its op and then the op's
 * own members before it reaches the accounts. Refusals come back as codes, and an operation that
 * throws is logged and answered with one general code.
 */
import { codeOf, errorName, refused } from '../../../src/shared/coded-error.ts';
import {
  ACCOUNT_MESSAGE,
  ACCOUNT_OPS,
  type AccountAsk,
  type AccountOp,
  LOCK_REASONS,
  SIGN_IN_PURPOSES,
  UNLOCK_METHODS,
} from '../../../src/shared/contracts/account-messages.ts';
import { INTERFACE_LANGUAGES } from '../../../src/shared/interface-language.ts';
import {
  base64urlOf,
  type Guard,
  isBoolean,
  isRecord,
  oneOf,
  record,
  text,
  whole,
} from '../../../src/shared/strict-read.ts';
import type { ParentPort } from '../../shared/parent-port.ts';
import type { Accounts } from './accounts.ts';

/** Answers the main side's account requests; the other types on the port belong to others. */
export function serveAccountChannel(port: ParentPort, accounts: Accounts): void {
  port.onMessage(async message => {
    if (!isRecord(message) || message.type !== ACCOUNT_MESSAGE.request) return;
    const { type: _, id, op, ...members } = message;
    // Without a usable id no answer could be matched to its request, so the message is dropped. An
    // unknown op does have an id and gets a refusal.
    if (!isRequestId(id)) return;
    const answer = isOp(op)
      ? await answerTo(accounts, op, members)
      : refused('LOCAL_ACCOUNT_REQUEST_INVALID');
    // Requests may overlap and finish in another order than they came; the id tells the asker
    // which one this answers.
    port.post({ type: ACCOUNT_MESSAGE.answer, id, ...answer });
  });
}

async function answerTo<Op extends AccountOp>(accounts: Accounts, op: Op, members: unknown) {
  const isAsk: Guard<AccountAsk[Op]> = ASKS[op];
  if (!isAsk(members)) return refused('LOCAL_ACCOUNT_REQUEST_INVALID');
  try {
    const reply = await accounts[op](members);
    // A bare string is a refusal code and an object is a reply, so no operation may give a string
    // as its success.
    return typeof reply === 'string' ? refused(reply) : { ok: true, ...reply };
  } catch (error) {
    // The ask itself stays out of the log, as it can hold a sign-in statement.
    console.error(`account: ${op} failed: ${codeOf(error, errorName(error))}`);
    return refused('LOCAL_ACCOUNT_FAILED');
  }
}

const isRequestId = whole(1);
const isOp = oneOf(ACCOUNT_OPS);
const isPendingId = base64urlOf(32);

/**
 * The mapped type demands a guard for each op, so a new op doesn't compile until its members are
 * described here.
 */
const ASKS: { readonly [Op in AccountOp]: Guard<AccountAsk[Op]> } = {
  status: record({}),
  challenge: record({}),
  'sign-in': record({
    statement: text(4096),
    issuer: text(512),
    loopbackHttp: isBoolean,
    purpose: oneOf(SIGN_IN_PURPOSES),
  }),
  confirm: record({ pendingId: isPendingId, language: oneOf([...INTERFACE_LANGUAGES, null]) }),
  cancel: record({ pendingId: isPendingId }),
  unlock: record({ method: oneOf(UNLOCK_METHODS) }),
  lock: record({ reason: oneOf(LOCK_REASONS) }),
};
