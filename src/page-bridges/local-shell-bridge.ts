/*
 * Builds the object through which a page of one particular origin reaches the local shell, and
 * gives null to other origins. Arguments are narrowed to text, null or a known shape where the
 * members below do so, then go out over the main side's request or send. Answers about offers,
 * locking and mail come back through one helper that turns a failed call into a refusal and then
 * applies a reader. The readers compare the answer with constant shapes and freeze the result,
 * while progress events that do not fit are dropped.
 */
import { refused } from '../shared/coded-error.ts';
import type { HostedStatementRequest } from '../shared/contracts/hosted-statement.ts';
import {
  ANSWER_CODES,
  type BackupProgress,
  isLockWhenIdleMinutes,
  isShownMaskedAddress,
  LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES,
  LOCAL_SHELL_PAGE_ORIGIN,
  type LocalLockWhenIdleAnswer,
  type LocalMailAfterSignInAnswer,
  type LocalShellOffersAnswer,
  MAIL_AFTER_SIGN_IN_PROVIDERS,
  NOT_OFFERED_REASONS,
  type ProviderOffer,
} from '../shared/contracts/local-shell-contract.ts';
import {
  KELVORA_LOCAL,
  type LocalShellBridge,
} from '../shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageCall } from '../shared/contracts/page-bridge/page-call.ts';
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
import { bridgeOf } from './bridge-of.ts';
import { isSuccess } from './families/closed-answers.ts';
import { type MainSide, readEvent } from './main-side.ts';

/** Null for every page but those of the workspace's own origin. */
export function createLocalShellBridge(origin: string, main: MainSide): LocalShellBridge | null {
  if (origin !== LOCAL_SHELL_PAGE_ORIGIN) return null;
  const { request, send, event } = main;
  const { setShellLanguage, backup, files, offers, lockWhenIdle } = KELVORA_LOCAL;
  const { mailAfterSignIn, hostedApplication } = KELVORA_LOCAL;
  // The catch stands before the reader, so a rejected call reaches it as a refusal like any other
  // answer, and the page gets LOCAL_SHELL_FAILED as a value instead of a rejection.
  const ask = <Answer>(call: PageCall, read: (answer: unknown) => Answer, ...values: unknown[]) =>
    request(call, ...values)
      .catch(() => refused('LOCAL_SHELL_FAILED'))
      .then(read);
  return bridgeOf(KELVORA_LOCAL, main, {
    setShellLanguage: language => send(setShellLanguage, textOrNull(language)),
    backup: { onProgress: readEvent(event(backup.onProgress), readBackupProgress) },
    files: {
      // An answer of null or undefined is turned into the refusal 'locked', so the page always has
      // a result to look at. This call does not go through ask, so a rejection is not turned into
      // a refusal here.
      copyToThisComputer: async input =>
        (await request(files.copyToThisComputer, input)) ?? refused('locked'),
      revealCopied: path => send(files.revealCopied, textOrNull(path)),
      // The page learns only whether it worked: the rest of the answer is left behind.
      openCopied: async path => ({
        ok: isSuccess(await request(files.openCopied, textOrNull(path))),
      }),
    },
    offers: { read: () => ask(offers.read, readLocalShellOffersAnswer) },
    lockWhenIdle: {
      read: () => ask(lockWhenIdle.read, readLocalLockWhenIdleAnswer),
      // The text '15' or a missing value goes out as the word 'refused', while 15 and null go out
      // as they are. The answer has the same shape as that of read, so one reader serves both.
      choose: minutes =>
        ask(
          lockWhenIdle.choose,
          readLocalLockWhenIdleAnswer,
          // Nothing else may pass for null, by which the workspace never locks.
          minutes === null || typeof minutes === 'number' ? minutes : 'refused',
        ),
    },
    mailAfterSignIn: {
      read: () => ask(mailAfterSignIn.read, readLocalMailAfterSignInAnswer),
      decline: () => ask(mailAfterSignIn.decline, readLocalMailAfterSignInAnswer),
    },
    hostedApplication: {
      // What does not fit the statement's shape goes out as null; the request is made all the
      // same.
      requestStatement: asked => request(hostedApplication.requestStatement, copyRequest(asked)),
      openExternal: url => request(hostedApplication.openExternal, textOrNull(url)),
    },
  });
}

/**
 * Converts nothing: 5 becomes null, not '5', and an empty text stays as it is.
 */
function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

const YES = oneOf([true]);
const NO = oneOf([false]);
const REFUSAL = { ok: NO, code: oneOf(ANSWER_CODES) };

function readLocalShellOffersAnswer(answer: unknown): LocalShellOffersAnswer {
  return readAnswer(answer, readRecord(answer, OFFERS));
}

/**
 * The next shapes build on each other while the module loads, so their order counts: the two kinds
 * of offer, then the family, then the whole answer.
 */
const isOffered = record({ offered: YES });
const isNotOffered = record({ offered: NO, reason: oneOf(NOT_OFFERED_REASONS) });
const isOffer: Guard<ProviderOffer> = (value): value is ProviderOffer =>
  isOffered(value) || isNotOffered(value);
const isFamily = record({ microsoft: isOffer, google: isOffer });
const OFFERS = { ok: YES, offers: record({ mail: isFamily, files: isFamily }) };

function readLocalLockWhenIdleAnswer(answer: unknown): LocalLockWhenIdleAnswer {
  const read = readRecord(answer, LOCK_WHEN_IDLE);
  // Guards a rule that the shape alone cannot express: minutes that are set must appear among the
  // choices. With minutes 10 and choices 5 and 15 the answer counts as no success and ends as
  // LOCAL_SHELL_FAILED.
  const isSound = read !== null && (read.minutes === null || read.choices.includes(read.minutes));
  return readAnswer(answer, isSound ? read : null);
}

const LOCK_WHEN_IDLE = {
  ok: YES,
  minutes: nullable(isLockWhenIdleMinutes),
  choices: distinctListOf(isLockWhenIdleMinutes, LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES),
};

function readLocalMailAfterSignInAnswer(answer: unknown): LocalMailAfterSignInAnswer {
  return readAnswer(answer, readRecord(answer, MAIL_AFTER_SIGN_IN));
}

const MAIL_AFTER_SIGN_IN = {
  ok: YES,
  offer: nullable(
    record({ provider: oneOf(MAIL_AFTER_SIGN_IN_PROVIDERS), shownAddress: isShownMaskedAddress }),
  ),
};

/**
 * Takes the raw answer beside the checked one, because a null success alone cannot tell a call
 * that got no answer from a refusal or a malformed answer.
 */
function readAnswer<Success extends { readonly ok: true }>(
  answer: unknown,
  success: Success | null,
) {
  // The lock kept the call back, or nobody answers it yet.
  if (answer === undefined || answer === null) return refused('LOCAL_SHELL_NOT_AVAILABLE');
  return deepFreeze(success ?? readRecord(answer, REFUSAL) ?? refused('LOCAL_SHELL_FAILED'));
}

/** Null for what is no progress. */
function readBackupProgress(value: unknown): BackupProgress | null {
  return readMembers(value, PROGRESS, { done: whole(0), total: whole(0) });
}

/**
 * A step is a lower-case word, with hyphens allowed after its first letter: 'copy-files' passes,
 * 'Copy' and 'step2' do not.
 */
const PROGRESS = {
  operation: oneOf(['backup', 'restore']),
  step: text(40, { pattern: /^[a-z][a-z-]*$/ }),
};

/** Nothing but what the contract names leaves the page. */
function copyRequest(value: unknown): HostedStatementRequest | null {
  return readMembers(value, HOSTED_REQUEST);
}

/**
 * Accepts text of any length, the empty one included; only the type is checked.
 */
const isText = text(Number.POSITIVE_INFINITY, { least: 0 });
const HOSTED_REQUEST = { audience: isText, windowJkt: isText, requestId: nullable(isText) };
