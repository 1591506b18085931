/*
 * Shows the mailboxes and the drives in two lists, each row with its state, its problem in words
 * and the buttons that fit that state. One component draws both lists, and what differs between
 * them comes in as the kind. A press goes out through the list's ask; its result is not read here,
 * since the rows are drawn from what the list holds and follow its changes. What the shell offers
 * is read once and matters only for accounts that are absent.
 */
import { useEffect, useState } from 'preact/hooks';
import type {
  LocalShellOffers,
  ProviderOffers,
} from '../../../../src/shared/contracts/local-shell-contract.ts';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageText } from '../../../../src/shared/texts/page-texts.ts';
import type { Connection, ConnectionAct } from '../../../shared/connections.ts';
import { Act, firstPress } from '../desk/acts.tsx';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import { useChanges } from '../use-changes.ts';
import { filled, hour, texts } from '../words.ts';
import type { ShownConnections } from './shown-connections.ts';

interface ConnectionsWindowProps {
  readonly mailboxes: ShownConnections;
  readonly drives: ShownConnections;
  readonly offers: LocalShellBridge['offers'] | undefined;
}

/** What differs between mailboxes and drives. */
interface ConnectionKind {
  /**
   * These are keys of the texts, not the words themselves, which are looked up only when a row is
   * drawn.
   */
  readonly title: PageText;
  /** The same in every language. */
  readonly names: Readonly<Record<Connection['provider'], string>>;
  readonly otherAccount: PageText;
  readonly notAllowed: PageText;
}

const MAILBOXES: ConnectionKind = {
  title: 'mail',
  names: { microsoft: 'Outlook', google: 'Gmail' },
  otherAccount: 'otherMailbox',
  notAllowed: 'mailNotAllowed',
};

const DRIVES: ConnectionKind = {
  title: 'drives',
  names: { microsoft: 'OneDrive', google: 'Google Drive' },
  otherAccount: 'otherDrive',
  notAllowed: 'driveNotAllowed',
};

/** The accounts of other services that the person uses from here. */
export function ConnectionsWindow({ mailboxes, drives, offers }: ConnectionsWindowProps) {
  // Stays null without a bridge, before the answer and after one that is not ok. Every provider
  // then counts as offered.
  const [offered, setOffered] = useState<LocalShellOffers | null>(null);
  useEffect(() => {
    offers?.read().then(answer => answer.ok && setOffered(answer.offers));
  }, []);
  return (
    <div class="list-room">
      <p>{texts.onlyConnected}</p>
      <Connections kind={MAILBOXES} connections={mailboxes} offered={offered?.mail} />
      <Connections kind={DRIVES} connections={drives} offered={offered?.files} />
    </div>
  );
}

interface ConnectionsProps {
  readonly kind: ConnectionKind;
  readonly connections: ShownConnections;
  readonly offered: ProviderOffers | undefined;
}

function Connections({ kind, connections, offered }: ConnectionsProps) {
  useChanges(connections.onChange);
  // The list begins empty and fills when the workspace tells of it, so an empty one reads as
  // waiting and not as nothing connected.
  const all = connections.all();
  // A request that fails ends in a notice here, so the buttons can call this without waiting for
  // it or catching anything.
  const act = (provider: Connection['provider'], what: ConnectionAct) =>
    connections.ask(provider, what).catch(() => tell(texts.notDone));
  return (
    <>
      <h2>{texts[kind.title]}</h2>
      {all.length === 0 && <p class="nothing">{texts.waiting}</p>}
      <ul class="rows">
        {all.map(connection => {
          // A missing pickedFiles and a zero differ: zero still shows its count and, once
          // connected, the button for picking files. A missing leftOutFiles is the same as none.
          const { provider, address, pickedFiles, leftOutFiles = 0 } = connection;
          // Only an explicit false hides the offer. While the offers are unknown, undefined !==
          // false holds and the connect button stands.
          const isOffered = offered?.[provider].offered !== false;
          const name = kind.names[provider];
          return (
            <li key={provider}>
              <div>
                <bdi>{address ?? name}</bdi>
                <small role="status">
                  {address && `${name} · `}
                  {stateOf(connection, isOffered)}
                </small>
                {pickedFiles !== undefined && (
                  <small>{filled(texts.pickedFiles, { count: pickedFiles })}</small>
                )}
                {leftOutFiles > 0 && (
                  <small class="problem" role="alert">
                    {filled(texts.leftOutFiles, { count: leftOutFiles })}
                  </small>
                )}
                <Problem kind={kind} connection={connection} />
              </div>
              {/* biome-ignore lint/a11y/useSemanticElements: buttons in a row are no fieldset */}
              <div class="buttons" role="group" aria-label={name}>
                <Buttons
                  name={name}
                  connection={connection}
                  isOffered={isOffered}
                  act={what => act(provider, what)}
                />
              </div>
            </li>
          );
        })}
      </ul>
    </>
  );
}

function stateOf({ state, isOpen, nextTryAt }: Connection, isOffered: boolean): string {
  switch (state) {
    case 'absent':
      return isOffered ? texts.notConnected : texts.notOffered;
    case 'connecting':
      return texts.signInThere;
    case 'connected':
      // The time of the next try goes before isOpen: a connection that has one shows it whether or
      // not it is open.
      if (nextTryAt) return filled(texts.nextTry, { time: hour(nextTryAt) });
      return isOpen ? texts.connected : texts.waiting;
    case 'needs-reconnect':
      return texts.signInNeeded;
    case 'disconnecting':
      return texts.disconnecting;
  }
}

interface ProblemProps {
  readonly kind: ConnectionKind;
  readonly connection: Connection;
}

function Problem({ kind, connection: { provider, problem } }: ProblemProps) {
  if (problem === null) return null;
  // Takes off LOCAL_ and the one word of capitals after it: LOCAL_MAIL_ACCOUNT_EXISTS would leave
  // ACCOUNT_EXISTS. A problem of another form leaves an empty code, which ends in the general
  // words for something not done.
  const [, code = ''] = /^LOCAL_[A-Z]+?_(.+)$/.exec(problem) ?? [];
  const words = wordsOf(code, kind);
  return (
    words && (
      <small class="problem" role="alert">
        {filled(texts[words], { provider: kind.names[provider] })}
      </small>
    )
  );
}

/**
 * Null means that the row says nothing of the problem. The two answers that depend on the kind are
 * keys from it, the others are the same for mailboxes and drives.
 */
function wordsOf(code: string, kind: ConnectionKind): PageText | null {
  switch (code) {
    // The person did it themselves, or reads it already.
    case 'CONNECT_CANCELLED':
    case 'RECONNECT_REQUIRED':
      return null;
    case 'ACCOUNT_EXISTS':
    case 'OTHER_ACCOUNT':
      return kind.otherAccount;
    case 'SCOPES_MISSING':
      return kind.notAllowed;
    case 'ADMIN_APPROVAL_REQUIRED':
      return 'approvalNeeded';
    case 'BLOCKED_BY_ORGANISATION':
      return 'forbidden';
    case 'GAVE_WAY':
      return 'gaveWay';
    case 'LOCKED':
      return 'lockedMeanwhile';
    case 'CONNECT_TIMEOUT':
      return 'nobodySignedIn';
    case 'PROVIDER_UNAVAILABLE':
      return 'unreachable';
    // A code without a case still shows a problem, so a new one is not passed over in silence.
    default:
      return 'notDone';
  }
}

interface ButtonsProps {
  readonly name: string;
  readonly connection: Connection;
  readonly isOffered: boolean;
  readonly act: (what: ConnectionAct) => void;
}

function Buttons({ name, connection, isOffered, act }: ButtonsProps) {
  // With pickedFiles set, the button for picking files already sends the same connect, so waiting
  // for a next try adds no second button for it.
  const { state, pickedFiles, nextTryAt } = connection;
  // Whoever doesn't wait for the next try signs in anew, and that goes out at once.
  const mayConnectAgain = nextTryAt !== undefined && pickedFiles === undefined;
  // Serves the first connection, picking further files and signing in anew; only the words on the
  // button differ.
  const connect = firstPress(() => act('connect'));
  const cancel = firstPress(() => act('cancel'));
  const disconnect = firstPress(async () => {
    const answer = await askToDisconnect(connection, name);
    // The answers other than keep are themselves the names of connection acts and go out
    // unchanged. Renaming an answer in the question would therefore change what is asked of the
    // workspace.
    if (answer !== 'keep') act(answer);
  });
  // While the account is being disconnected there is nothing to press, and while it is connecting
  // only cancel. The buttons below are thus for absent, connected and needs-reconnect.
  if (state === 'disconnecting') return null;
  if (state === 'connecting') return <Act name={texts.cancel} act={cancel} />;
  return (
    <>
      {state === 'absent' && isOffered && <Act name={texts.connect} act={connect} />}
      {/* Picking further files is a sign-in like the first one. */}
      {state === 'connected' && pickedFiles !== undefined && (
        <Act name={texts.pickFiles} act={connect} />
      )}
      {(state === 'needs-reconnect' || mayConnectAgain) && (
        <Act name={texts.connectAgain} act={connect} />
      )}
      {state !== 'absent' && <Act name={texts.disconnect} act={disconnect} />}
    </>
  );
}

/**
 * Resolves to the key of the chosen answer. Escape counts as keep, so leaving the question
 * disconnects nothing.
 */
function askToDisconnect(
  { provider, address }: Connection,
  name: string,
): Promise<'keep' | 'revoke' | 'disconnect'> {
  const message = filled(texts.disconnectQuestion, { address: address ?? name });
  // The short names become the keys of the answers, and with them the values that come back:
  // disconnectThere is the label, revoke the act.
  const { keepConnected: keep, disconnect, disconnectThere: revoke } = texts;
  // Only Google can be told that it need not let the workspace in any more.
  return provider === 'google'
    ? ask({ message, answers: { keep, disconnect, revoke }, escape: 'keep' })
    : ask({ message, answers: { keep, disconnect }, escape: 'keep' });
}
