/*
 * Shows a row for each mailbox with its state, its last problem and the buttons that fit that
 * state. The rows are drawn from the shared list, and a change there draws them anew. A press goes
 * from `Buttons` through `act` to `mailboxes.ask`, whose answer is not used here: what came of it
 * shows once the list changes. Whether a provider is offered is read apart from this, once, when
 * the window appears.
 */
import { useEffect, useState } from 'preact/hooks';
import type { ProviderOffers } from '../../../../src/shared/contracts/local-shell-contract.ts';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { Mailbox, MailboxAct } from '../../../shared/mailboxes.ts';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import type { PageTexts } from '../page-texts.ts';
import { useChanges } from '../use-changes.ts';
import { filled, texts } from '../words.ts';
import type { ShownMailboxes } from './shown-mailboxes.ts';

interface MailWindowProps {
  readonly mailboxes: ShownMailboxes;
  readonly offers: LocalShellBridge['offers'] | undefined;
}

/** The same in every language. */
const NAMES = { microsoft: 'Outlook', google: 'Gmail' };

export function MailWindow({ mailboxes, offers }: MailWindowProps) {
  useChanges(mailboxes.onChange);
  const [offered, setOffered] = useState<ProviderOffers | null>(null);
  useEffect(() => {
    // Without `offers`, or when the answer is not ok, `offered` stays null.
    offers?.read().then(answer => answer.ok && setOffered(answer.offers.mail));
  }, []);
  const all = mailboxes.all();
  // A refused request ends here in a notice, so callers need not wait for it or catch anything.
  const act = (provider: Mailbox['provider'], what: MailboxAct) =>
    mailboxes.ask(provider, what).catch(() => tell(texts.notDone));
  return (
    <div class="list-room">
      {all.length === 0 && <p class="nothing">{texts.mailWaiting}</p>}
      <ul class="rows">
        {all.map(mailbox => {
          // The provider is the row's key, so the list may hold only one mailbox for each. Without
          // an address the provider's name takes its place above and is left out of the small
          // line.
          const { provider, address } = mailbox;
          // Only a plain false hides the offer: while `offered` is null the comparison is with
          // undefined, and connecting stays possible.
          const isOffered = offered?.[provider].offered !== false;
          return (
            <li key={provider}>
              <div>
                <bdi>{address ?? NAMES[provider]}</bdi>
                <small role="status">
                  {address && `${NAMES[provider]} · `}
                  {stateOf(mailbox, isOffered)}
                </small>
                <Problem mailbox={mailbox} />
              </div>
              <div class="buttons">
                <Buttons
                  mailbox={mailbox}
                  isOffered={isOffered}
                  act={what => act(provider, what)}
                />
              </div>
            </li>
          );
        })}
      </ul>
    </div>
  );
}

/**
 * `isOffered` counts only for an absent mailbox and `isOpen` only for a connected one, which reads
 * as waiting until it is open.
 */
function stateOf({ state, isOpen }: Mailbox, isOffered: boolean): string {
  switch (state) {
    case 'absent':
      return isOffered ? texts.mailAbsent : texts.mailNotOffered;
    case 'connecting':
      return texts.mailConnecting;
    case 'connected':
      return isOpen ? texts.mailConnected : texts.mailWaiting;
    case 'needs-reconnect':
      return texts.mailLost;
    case 'disconnecting':
      return texts.mailDisconnecting;
  }
}

/** Null: the person did it themselves, or reads it already. */
const PROBLEMS: Partial<Record<NonNullable<Mailbox['problem']>, keyof PageTexts | null>> = {
  LOCAL_MAIL_CONNECT_CANCELLED: null,
  LOCAL_MAIL_RECONNECT_REQUIRED: null,
  LOCAL_MAIL_ACCOUNT_EXISTS: 'mailOther',
  LOCAL_MAIL_OTHER_ACCOUNT: 'mailOther',
  LOCAL_MAIL_SCOPES_MISSING: 'mailScopes',
  LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED: 'mailApproval',
  LOCAL_MAIL_CONNECT_TIMEOUT: 'mailTimeout',
  LOCAL_MAIL_PROVIDER_UNAVAILABLE: 'mailUnavailable',
};

function Problem({ mailbox: { provider, problem } }: { readonly mailbox: Mailbox }) {
  if (problem === null) return null;
  // The default stands in for undefined but not for null. A problem missing from the table thus
  // reads `notDone`, while `LOCAL_MAIL_CONNECT_CANCELLED` gives null and shows nothing.
  const { [problem]: words = 'notDone' } = PROBLEMS;
  return (
    words && (
      <small class="problem" role="alert">
        {filled(texts[words], { provider: NAMES[provider] })}
      </small>
    )
  );
}

interface ButtonsProps {
  readonly mailbox: Mailbox;
  readonly isOffered: boolean;
  readonly act: (what: MailboxAct) => void;
}

function Buttons({ mailbox, isOffered, act }: ButtonsProps) {
  const { state } = mailbox;
  const disconnect = async () => {
    // The answers other than `keep` are themselves acts, so they are handed on unchanged.
    const answer = await askToDisconnect(mailbox);
    if (answer !== 'keep') act(answer);
  };
  if (state === 'disconnecting') return null;
  if (state === 'connecting') return <Button words={texts.cancel} press={() => act('cancel')} />;
  return (
    <>
      {state === 'absent' && isOffered && (
        <Button words={texts.connect} press={() => act('connect')} />
      )}
      {state === 'needs-reconnect' && (
        <Button words={texts.connectAgain} press={() => act('connect')} />
      )}
      {state !== 'absent' && <Button words={texts.disconnect} press={disconnect} />}
    </>
  );
}

/**
 * A click made with the keyboard has a `detail` of 0 and the first one of a mouse 1, so both get
 * through; the second has 2.
 */
function Button({ words, press }: { readonly words: string; readonly press: () => void }) {
  // Where one connects one can cancel a moment later: a double click must not do both.
  return (
    <button type="button" class="plain" onClick={({ detail }) => detail < 2 && press()}>
      {words}
    </button>
  );
}

function askToDisconnect({
  provider,
  address,
}: Mailbox): Promise<'keep' | 'revoke' | 'disconnect'> {
  const message = filled(texts.disconnectQuestion, { address: address ?? NAMES[provider] });
  // Renamed because the keys of `answers` are what comes back: `revoke` must be the name of the
  // act, not of its text.
  const { keepConnected: keep, disconnect, disconnectThere: revoke } = texts;
  // Only Google can be told that it need not let the workspace in any more.
  return provider === 'google'
    ? ask({ message, answers: { keep, disconnect, revoke }, escape: 'keep' })
    : ask({ message, answers: { keep, disconnect }, escape: 'keep' });
}
