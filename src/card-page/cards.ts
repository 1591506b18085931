/*
 * Ties each screen name of the window's contract to the component that draws it. `CardWindow`
 * looks up the current screen here and hands the component the view of that screen. The table
 * holds no logic: what a card shows and offers is decided by its view and its own component.
 */
import type { JSX } from 'preact';
import type { WindowScreen } from '../shared/contracts/local-window-contract.ts';
import type { CardProps } from './card-context.ts';
import { AccountCard } from './cards/account/account-card.tsx';
import { ConfirmAccountCard } from './cards/confirm-account-card.tsx';
import { CoveredCard, CoveredSavingCard } from './cards/covered-cards.tsx';
import { DocumentsCard } from './cards/documents-card.tsx';
import { PageUnavailableCard, UnavailableCard } from './cards/failure-cards.tsx';
import { FirstRunCard } from './cards/first-run-card.tsx';
import { LockedCard, PinUnreadableCard, RecoverKeyCard } from './cards/lock-cards.tsx';
import { NoticeCard, QuestionCard, ResultCard } from './cards/message-cards.tsx';
import { PinSetupCard } from './cards/pin-setup-card.tsx';
import {
  BackingUpCard,
  OpeningWorkspaceCard,
  RemovingWorkspaceCard,
  RestartingCard,
  RestoringCard,
  StartingCard,
  UpdatingCard,
} from './cards/progress-cards.tsx';
import { RecoveryKeyCard } from './cards/recovery-key-card.tsx';
import { RemovalUnfinishedCard, RemoveWorkspaceCard } from './cards/removal-cards.tsx';

/**
 * Takes the view of one screen only, so a card that needs an incompatible view does not compile
 * under that name.
 */
type Draw<Screen extends WindowScreen> = (props: CardProps<Screen>) => JSX.Element;

/**
 * The mapped type demands an entry for every `WindowScreen`, so a screen added to the contract
 * stops the type check here until it has a card. Each value keeps its own `Screen`, which lets
 * `drawn` pair `CARDS[screen]` with its view without a cast.
 */
export const CARDS: { readonly [Screen in WindowScreen]: Draw<Screen> } = {
  starting: StartingCard,
  'opening-workspace': OpeningWorkspaceCard,
  updating: UpdatingCard,
  restarting: RestartingCard,
  'backing-up': BackingUpCard,
  restoring: RestoringCard,
  'removing-workspace': RemovingWorkspaceCard,

  unavailable: UnavailableCard,
  'page-unavailable': PageUnavailableCard,

  documents: DocumentsCard,
  'recovery-key': RecoveryKeyCard,
  'first-run': FirstRunCard,
  'confirm-account': ConfirmAccountCard,
  'pin-setup': PinSetupCard,

  locked: LockedCard,
  'pin-unreadable': PinUnreadableCard,
  'recover-key': RecoverKeyCard,
  covered: CoveredCard,
  'covered-saving': CoveredSavingCard,

  result: ResultCard,
  notice: NoticeCard,
  question: QuestionCard,
  account: AccountCard,

  'remove-workspace': RemoveWorkspaceCard,
  'removal-unfinished': RemovalUnfinishedCard,
};
