/*
 * Picks the one account screen that fits the view and draws it with the account and the build
 * label. What is shown comes from the view, and the buttons name actions for the main side, whose
 * next view brings the next screen. The screens for waiting and for outcomes are drawn here; the
 * larger ones are imported.
 */
import type { JSX } from 'preact';
import type {
  AccountCardView,
  AccountSentence,
} from '../../../shared/contracts/account-screens-view.ts';
import { type CardProps, useCard } from '../../card-context.ts';
import { Ask } from '../../parts/ask.tsx';
import { Card } from '../../parts/card.tsx';
import { Steps } from '../../parts/progress.tsx';
import { AccountChangeCard, ChangePin } from './account-change.tsx';
import { AccountComputers, RenameComputer } from './account-computers.tsx';
import { AccountOverview } from './account-overview.tsx';
import {
  type AccountProps,
  CloseOver,
  OfThisComputer,
  screenBehind,
  WorkspaceAccount,
} from './account-screen.tsx';

/** The screens about the person's Vimra account, above the open workspace. */
export function AccountCard({ view: { account, buildLabel } }: CardProps<'account'>) {
  const { screen, change, inBrowser } = account;
  const changesPin = screen === 'change' && change?.kind === 'pin';
  // Waiting for the browser hides whatever screen is set. A PIN change shares the screen name
  // `change` with the others but has its own form, so it is picked before the table: kind `pin`
  // gives `ChangePin`, kind `rename` gives `AccountChangeCard`.
  const Screen = inBrowser ? InBrowser : changesPin ? ChangePin : SCREENS[screen];
  // The kind is part of the key because several changes use the same component. Going from `change
  // delete` to `change export` mounts a new card; without it, state such as the ticked box would
  // carry over.
  return <Screen key={`${screen} ${change?.kind}`} account={account} buildLabel={buildLabel} />;
}

const SCREENS: Readonly<Record<AccountCardView['screen'], (props: AccountProps) => JSX.Element>> = {
  account: AccountOverview,
  computers: AccountComputers,
  rename: RenameComputer,
  change: AccountChangeCard,
  done: Done,
  working: Working,
};

function Working({ account }: AccountProps) {
  const { t } = useCard();
  return (
    <Card title={t('accountTitle')}>
      <Steps step={t('busy')} />
      <CloseOver>
        <OfThisComputer account={account} />
      </CloseOver>
    </Card>
  );
}

/**
 * Needs nothing of the account: until the browser is done, the one thing to do here is to cancel.
 */
function InBrowser() {
  const { t } = useCard();
  return (
    <Card title={t('accountTitle')}>
      <Steps step={t('firstRunWaiting')} />
      <div class="buttons">
        <Ask action="closeOver" says="cancel" />
      </div>
    </Card>
  );
}

function Done({ account }: AccountProps) {
  const { t, sentence, duration, offers } = useCard();
  const { sentences, keepRemoveOffer: offer } = account;

  // A `code` sentence is worded from its code alone. Any other names a text and may bring values
  // for it; those that are absent get defaults, so that one call fits texts that use some of them
  // or none.
  function say(one: AccountSentence): string {
    if (one.key === 'code') return sentence(one.code);
    const { key, name = '', date = '', seconds = 0 } = one;
    return t(key, { name, date, time: duration(seconds) });
  }
  // While `readAccountAgain` is offered, retry is the primary button and continue is plain.
  // Without it continue takes over that look, so `.primary` still finds a button.
  return (
    <Card title={t('accountTitle')} first=".primary">
      {sentences.map((one, place) => (
        <p key={place} role="status">
          {say(one)}
        </p>
      ))}
      <WorkspaceAccount account={account} />
      <div class="buttons">
        <Ask action="readAccountAgain" look="primary" says="retry" />
        <Ask
          action="openAccountScreen"
          values={[screenBehind(account)]}
          look={offers('readAccountAgain') ? 'plain' : 'primary'}
          says="continue"
        />
        {offer && (
          <Ask action="keepAccount" values={[offer.deviceId]}>
            {t('deletionKeepAndRemove', { name: offer.name })}
          </Ask>
        )}
        <Ask action="signInAgainOnThisComputer" says="signInAgainButton" />
      </div>
      <CloseOver />
    </Card>
  );
}
