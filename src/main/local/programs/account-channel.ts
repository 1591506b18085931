/*
 * Carries questions about the workspace's account to the backend program and matches each answer
 * to its question by number. The wrapped launcher attaches the channel to every backend launched
 * through it; the newest becomes the current attachment, and questions go out only once it has
 * reported ready. An answer, a timeout, a failed send, an exit and a replacement all settle a
 * question through the same map, so it is settled once. The same port also brings the backend's
 * own messages: requests for published keys, which are answered there, and reports of unkept
 * notes.
 */
import { type Outcome, refused } from '../../../shared/coded-error.ts';
import {
  ACCOUNT_MESSAGE,
  ACCOUNT_REPLIES,
  type AccountAsk,
  type AccountOp,
  type AccountReply,
  BACKEND_REFUSAL_CODES,
  type BackendRefusalCode,
  type ChannelCode,
  type LockReason,
  SIGN_IN_PURPOSES,
  STATEMENT_KEYS_MESSAGE,
  UNKEPT_NOTES_MESSAGE,
  type UnlockMethod,
} from '../../../shared/contracts/account-messages.ts';
import { MESSAGE } from '../../../shared/contracts/child-protocol.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import { safely } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { listenerList } from '../../../shared/listeners.ts';
import { type Fields, isPlainRecord, oneOf, readRecord } from '../../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { PublishedKeys } from '../account/service/published-keys.ts';
import { LOCAL_BACKEND_CHILD } from './child-definitions.ts';
import type { LaunchRecord, ProcessHandle, ProcessLauncher } from './process-launcher.ts';

/** One launched backend: its port and who waits for an answer on it. */
interface Attachment {
  readonly handle: ProcessHandle;
  /**
   * Keyed by request id. Each entry removes itself when it is called, so a second or late answer
   * finds nothing.
   */
  readonly waiting: Map<number, (answer: Answer) => void>;
  ready: boolean;
}

type Answer =
  { readonly message: Readonly<Record<string, unknown>> } | { readonly failure: ChannelCode };

const ANSWER_TIMEOUT_MS = 30_000;

interface AccountChannelOptions {
  /** Asked for the backend; without it no statement can be checked. */
  readonly publishedKeys?: PublishedKeys | undefined;
  /** The locked workspace has notes that would be lost with the program, or no longer. */
  readonly onUnkeptNotes?: ((hasSome: boolean) => void) | undefined;
  readonly clock?: Clock | undefined;
}

/**
 * Asks the backend program about the workspace's one person, over whichever backend runs now.
 * Every call answers in time and none rejects.
 */
export class LocalAccountChannel {
  readonly #publishedKeys: PublishedKeys;
  readonly #onUnkeptNotes: (hasSome: boolean) => void;
  readonly #clock: Clock;
  readonly #readyListeners = listenerList();
  #current: Attachment | null = null;
  /**
   * Shared by all attachments, so the numbering goes on after a restart instead of beginning
   * again.
   */
  #lastId = 0;

  constructor({
    publishedKeys = async () => null,
    onUnkeptNotes = () => {},
    clock = systemClock,
  }: AccountChannelOptions = {}) {
    this.#publishedKeys = publishedKeys;
    this.#onUnkeptNotes = onUnkeptNotes;
    this.#clock = clock;
  }

  /** A launcher through which the channel meets every backend that is launched. */
  wrap(launcher: ProcessLauncher): ProcessLauncher {
    return Object.freeze({
      kind: `${launcher.kind}+account`,
      launch: (record: LaunchRecord) => {
        const handle = launcher.launch(record);
        // Attached before the caller receives the handle, so the channel's listeners are
        // registered ahead of the caller's. Other programs pass through without being listened to.
        if (record.name === LOCAL_BACKEND_CHILD) this.#attach(handle);
        return handle;
      },
    });
  }

  isReady(): boolean {
    return this.#current?.ready === true;
  }

  /** Hears of the backend's first start and of every restart. */
  onReady(listener: () => void): () => void {
    return this.#readyListeners.add(listener);
  }

  status(): Promise<AccountResult<'status'>> {
    return this.#ask('status', {});
  }

  challenge(): Promise<AccountResult<'challenge'>> {
    return this.#ask('challenge', {});
  }

  signIn({
    statement,
    issuer,
    loopbackHttp,
    purpose,
  }: AccountAsk['sign-in']): Promise<AccountResult<'sign-in'>> {
    // Both optional members are made definite here: loopbackHttp is true only when it was exactly
    // true, and a purpose that is absent or unknown becomes 'sign-in'.
    return this.#ask('sign-in', {
      statement,
      issuer,
      loopbackHttp: loopbackHttp === true,
      purpose: oneOf(SIGN_IN_PURPOSES)(purpose) ? purpose : 'sign-in',
    });
  }

  confirm(
    pendingId: string,
    language: InterfaceLanguage | null,
  ): Promise<AccountResult<'confirm'>> {
    return this.#ask('confirm', { pendingId, language });
  }

  cancel(pendingId: string): Promise<AccountResult<'cancel'>> {
    return this.#ask('cancel', { pendingId });
  }

  unlock(method: UnlockMethod): Promise<AccountResult<'unlock'>> {
    return this.#ask('unlock', { method });
  }

  lock(reason: LockReason): Promise<AccountResult<'lock'>> {
    return this.#ask('lock', { reason });
  }

  #attach(handle: ProcessHandle) {
    const attachment: Attachment = { handle, waiting: new Map(), ready: false };
    const replaced = this.#current;
    this.#current = attachment;
    // The new attachment is already current but not ready, so questions are refused until it
    // reports. Those still waiting on the old port fail now instead of running into their timeout.
    if (replaced) failAll(replaced);
    handle.onMessage(message => this.#hear(attachment, message));
    handle.onExit(() => {
      attachment.ready = false;
      // A replaced backend may exit after its successor was attached; the successor must then stay
      // current.
      if (this.#current === attachment) this.#current = null;
      this.#onUnkeptNotes(false);
      failAll(attachment);
    });
  }

  #hear(attachment: Attachment, message: unknown) {
    if (!isPlainRecord(message)) return;
    if (message.type === MESSAGE.ready) {
      // A report from a replaced backend, or a second one from the same backend, must not tell the
      // listeners again.
      if (attachment !== this.#current || attachment.ready) return;
      attachment.ready = true;
      // The supervisor reads this very report: the listeners come after it.
      queueMicrotask(() => this.#readyListeners.tell());
    } else if (message.type === ACCOUNT_MESSAGE.answer && typeof message.id === 'number') {
      // A question that has timed out has no entry any more, so its late answer is dropped.
      attachment.waiting.get(message.id)?.({ message });
    } else if (message.type === STATEMENT_KEYS_MESSAGE.ask) {
      void this.#tellKeys(attachment.handle, String(message.issuer));
    } else if (message.type === UNKEPT_NOTES_MESSAGE) {
      this.#onUnkeptNotes(message.hasSome === true);
    }
  }

  async #tellKeys(handle: ProcessHandle, issuer: string) {
    const published = await this.#publishedKeys(issuer);
    // The keys go to the handle that asked, not to the current one, which may have changed during
    // the lookup.
    handle.send({ type: STATEMENT_KEYS_MESSAGE.answer, issuer, published });
  }

  async #ask<Op extends AccountOp>(op: Op, members: AccountAsk[Op]): Promise<AccountResult<Op>> {
    const attachment = this.#current;
    // Nothing is queued: before the ready report and after an exit, a question is refused at once.
    if (!attachment?.ready) return refused('LOCAL_ACCOUNT_UNREACHABLE');
    // Past 9007199254740991 a number can no longer count up exactly, so the ids continue at 1.
    this.#lastId = this.#lastId === Number.MAX_SAFE_INTEGER ? 1 : this.#lastId + 1;
    const id = this.#lastId;
    const { handle, waiting } = attachment;
    const answer = await new Promise<Answer>(resolve => {
      // Goes through the map rather than straight to resolve, so a failure after the question was
      // settled does nothing.
      const fail = (failure: ChannelCode) => waiting.get(id)?.({ failure });
      const cancel = this.#clock.after(ANSWER_TIMEOUT_MS, () => fail('LOCAL_ACCOUNT_TIMEOUT'));
      // Entered before the send, because a failed send looks up this entry to settle the question.
      // Cancelling the timer here means that it does not outlive its question, whichever way that
      // ends.
      waiting.set(id, given => {
        waiting.delete(id);
        cancel();
        resolve(given);
      });
      const request = { type: ACCOUNT_MESSAGE.request, id, op, ...members };
      if (!safely(() => handle.send(request), false)) fail('LOCAL_ACCOUNT_UNREACHABLE');
    });
    // So far only the type and the id of the message were checked, so an answer in time can still
    // be refused as invalid.
    return 'failure' in answer ? refused(answer.failure) : readAccountAnswer(op, answer.message);
  }
}

function failAll({ waiting }: Attachment) {
  // Each call deletes its own entry from the map, so the loop runs over a copy.
  for (const answer of [...waiting.values()]) answer({ failure: 'LOCAL_ACCOUNT_UNREACHABLE' });
}

type AccountResult<Op extends AccountOp> = Outcome<
  { readonly value: AccountReply[Op] },
  BackendRefusalCode | ChannelCode
>;

/** Reads the backend's answer to one operation; one that breaks its form in anything is invalid. */
export function readAccountAnswer<Op extends AccountOp>(
  op: Op,
  { type: _, id: __, ok, ...members }: Fields,
): AccountResult<Op> {
  if (ok === false) {
    // A code outside the known list is replaced by the invalid-answer code and not passed on.
    return refused(readRecord(members, { code: isRefusalCode })?.code ?? INVALID);
  }
  // Type and id were taken off in the signature, so the reader sees only the operation's own
  // members. Anything but a boolean ok gives null and ends as invalid.
  const value = ok === true ? REPLIES[op](members) : null;
  return value === null ? refused(INVALID) : deepFreeze({ ok: true, value });
}

const REPLIES: { readonly [Op in AccountOp]: (members: Fields) => AccountReply[Op] | null } =
  ACCOUNT_REPLIES;

const INVALID = 'LOCAL_ACCOUNT_ANSWER_INVALID';

const isRefusalCode = oneOf(BACKEND_REFUSAL_CODES);
