/*
 * Checks values that cross between a page and the main side against fixed shapes, and copies on
 * only what fits. The three answer readers hand their match, or null, to one shared step that
 * decides between success, a coded refusal and a general failure, so a caller gets a typed answer
 * whatever came back. Backup progress and statement requests skip that step and give null when
 * they do not fit. The shapes are constants read only when a function is called, so they may stand
 * below it.
 */
import { refused } from '../shared/coded-error.ts';
import type { HostedStatementRequest } from '../shared/contracts/hosted-statement.ts';
import {
  ANSWER_CODES,
  type BackupProgress,
  isLockWhenIdleMinutes,
  isShownMaskedAddress,
  LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES,
  type LocalLockWhenIdleAnswer,
  type LocalMailAfterSignInAnswer,
  type LocalShellOffersAnswer,
  MAIL_AFTER_SIGN_IN_PROVIDERS,
  NOT_OFFERED_REASONS,
  type ProviderOffer,
} from '../shared/contracts/local-shell-contract.ts';
import { deepFreeze } from '../shared/deep-freeze.ts';
import {
  distinctListOf,
  type Guard,
  nullable,
  oneOf,
  readMembers,
  readRecord,
  record,
  text,
  whole,
} from '../shared/strict-read.ts';

const YES = oneOf([true]);
const NO = oneOf([false]);
const REFUSAL = { ok: NO, code: oneOf(ANSWER_CODES) };

export function readLocalShellOffersAnswer(answer: unknown): LocalShellOffersAnswer {
  return readAnswer(answer, readRecord(answer, OFFERS));
}

const isOffered = record({ offered: YES });
const isNotOffered = record({ offered: NO, reason: oneOf(NOT_OFFERED_REASONS) });
const isOffer: Guard<ProviderOffer> = (value): value is ProviderOffer =>
  isOffered(value) || isNotOffered(value);
const isFamily = record({ microsoft: isOffer, google: isOffer });
const OFFERS = { ok: YES, offers: record({ mail: isFamily, files: isFamily }) };

export function readLocalLockWhenIdleAnswer(answer: unknown): LocalLockWhenIdleAnswer {
  const read = readRecord(answer, LOCK_WHEN_IDLE);
  // The minutes in force must be one of the choices: 10 with choices 5 and 15 gives null below and
  // ends as LOCAL_SHELL_FAILED. Null minutes need no match.
  const isSound = read !== null && (read.minutes === null || read.choices.includes(read.minutes));
  return readAnswer(answer, isSound ? read : null);
}

const LOCK_WHEN_IDLE = {
  ok: YES,
  minutes: nullable(isLockWhenIdleMinutes),
  choices: distinctListOf(isLockWhenIdleMinutes, LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES),
};

export function readLocalMailAfterSignInAnswer(answer: unknown): LocalMailAfterSignInAnswer {
  return readAnswer(answer, readRecord(answer, MAIL_AFTER_SIGN_IN));
}

const MAIL_AFTER_SIGN_IN = {
  ok: YES,
  offer: nullable(
    record({ provider: oneOf(MAIL_AFTER_SIGN_IN_PROVIDERS), shownAddress: isShownMaskedAddress }),
  ),
};

function readAnswer<Success extends { readonly ok: true }>(
  answer: unknown,
  success: Success | null,
) {
  // The lock kept the call back, or nobody answers it yet.
  if (answer === undefined || answer === null) return refused('LOCAL_SHELL_NOT_AVAILABLE');
  // Success comes first, then a refusal whose code is in ANSWER_CODES; an answer that fits neither
  // shape still becomes a refusal here.
  return deepFreeze(success ?? readRecord(answer, REFUSAL) ?? refused('LOCAL_SHELL_FAILED'));
}

/** Null for what is no progress. */
export function readBackupProgress(value: unknown): BackupProgress | null {
  return readMembers(value, PROGRESS, { done: whole(0), total: whole(0) });
}

const PROGRESS = {
  operation: oneOf(['backup', 'restore']),
  step: text(40, { pattern: /^[a-z][a-z-]*$/ }),
};

/** Nothing but what the contract names leaves the page. */
export function copyRequest(value: unknown): HostedStatementRequest | null {
  return readMembers(value, HOSTED_REQUEST);
}

const isText = text(Number.POSITIVE_INFINITY, { least: 0 });
const HOSTED_REQUEST = { audience: isText, windowJkt: isText, requestId: nullable(isText) };
