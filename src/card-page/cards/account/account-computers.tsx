/*
 * Draws the list of an account's computers and the form that renames the current one. Each row
 * pairs a computer's facts with at most one request, which `Offer` picks from what the view says
 * of that computer. Nothing is kept or changed here: buttons name an action and its values, and
 * the list is drawn from the account it is given. The rename form finds its way back by asking for
 * the `computers` screen again.
 */
import type { AccountComputer } from '../../../shared/contracts/account-screens-view.ts';
import { useCard } from '../../card-context.ts';
import { Ask } from '../../parts/ask.tsx';
import { Card } from '../../parts/card.tsx';
import { ComputerFacts } from '../../parts/computer-facts.tsx';
import { TypedForm } from '../../parts/typed.tsx';
import { type AccountProps, CloseOver } from './account-screen.tsx';

export function AccountComputers({ account }: AccountProps) {
  const { t } = useCard();
  // Named `date` so that it fits the texts that take it. Without a due date both warnings stay
  // away, and the second needs `signInAgainOffered` as well.
  const { computers, maxDevices, deletionDueOn: date, unread } = account;
  return (
    <Card title={t('accountComputers')}>
      <p>{t('computersBody')}</p>
      {date && <p class="warning">{t('removeWhileWaitingBody', { date })}</p>}
      {date && account.signInAgainOffered && <p>{t('removeAfterSignInBody', { date })}</p>}
      {unread.length > 0 && <p class="problem">{t('accountPartNotRead')}</p>}
      <ul class="rows">
        {computers.map(computer => (
          <li key={computer.deviceId}>
            <ComputerFacts computer={computer} />
            <Offer computer={computer} />
          </li>
        ))}
      </ul>
      {maxDevices && <p class="quiet">{t('computersLimit', { n: maxDevices })}</p>}
      <div class="buttons">
        <Ask action="openAccountScreen" values={['account']} look="primary" says="back" />
        <Ask action="keepAccount" says="deletionKeep" />
        <Ask action="signInAgainOnThisComputer" says="signInAgainButton" />
        <Ask action="readAccountAgain" says="retry" />
      </div>
      <CloseOver />
    </Card>
  );
}

function Offer({ computer }: { readonly computer: AccountComputer }) {
  const { t } = useCard();
  const { current, offers, deviceId, name } = computer;
  // Tested before `offers`, so the current computer gets renaming and never a removal.
  if (current) {
    return <Ask action="openAccountScreen" values={['rename']} says="computerRename" />;
  }
  if (!offers) return null;
  // Both wordings send the same action and device id; only the text tells that removal also keeps
  // the account.
  return (
    <Ask action="removeComputer" values={[deviceId]} about={deviceId}>
      {offers === 'remove' ? t('computerRemove') : t('deletionKeepAndRemove', { name })}
    </Ask>
  );
}

export function RenameComputer() {
  const { t } = useCard();
  return (
    <Card title={t('computerRename')}>
      <TypedForm
        action="renameComputer"
        label={t('computerNameLabel')}
        kind="name"
        button={t('continue')}
      />
      <CloseOver>
        <Ask action="openAccountScreen" values={['computers']} look="link" says="back" />
      </CloseOver>
    </Card>
  );
}
