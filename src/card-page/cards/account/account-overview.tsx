/*
 * Draws the main account screen with one of two bodies, chosen by `signedIn`, above links that
 * both share. The signed-out body gives the reason and the ways to sign in. The signed-in one puts
 * a waiting deletion and notices first, then the facts that could be read, then the requests that
 * those facts allow. No state is held here, so what is shown follows from the account and the card
 * context alone.
 */
import type { AccountNotice } from '../../../shared/contracts/account-screens-view.ts';
import { WAY_BUTTON_KEYS } from '../../../shared/texts/sign-in-way-texts.ts';
import { useCard } from '../../card-context.ts';
import { Ask } from '../../parts/ask.tsx';
import { Card } from '../../parts/card.tsx';
import { AccessNotices } from '../../parts/notices.tsx';
import { DOCUMENT_NAMES } from '../document-reader.tsx';
import {
  type AccountProps,
  CloseOver,
  OfThisComputer,
  WorkspaceAccount,
} from './account-screen.tsx';
import { WaitingDeletion } from './deletion.tsx';

export function AccountOverview({ account, buildLabel }: AccountProps) {
  const { t } = useCard();
  return (
    <Card title={t('accountTitle')}>
      {account.signedIn ? <SignedIn account={account} /> : <SignedOut account={account} />}
      <CloseOver>
        <OfThisComputer account={account} />
      </CloseOver>
      {buildLabel && <p class="quiet">{buildLabel}</p>}
    </Card>
  );
}

function SignedOut({ account }: AccountProps) {
  const { view, t, sentence } = useCard();
  // Suspension goes before the card's notices, and the plain not-signed-in line stands only when
  // there is neither. The single button that names no way is for an absent `signInWays`; an empty
  // list is not nullish, so it draws no button at all.
  const { suspended, signInOffered, signInWays } = account;
  return (
    <>
      {suspended ? (
        <p>{sentence('account-suspended')}</p>
      ) : view.notices.length === 0 ? (
        <p>{t('accountNotSignedIn')}</p>
      ) : (
        <AccessNotices />
      )}
      <WorkspaceAccount account={account} />
      {signInOffered && <p>{t(suspended ? 'signInOnceActive' : 'signInHere')}</p>}
      <div class="ways">
        {signInWays?.map(way => (
          <Ask
            key={way}
            action="signInToAccount"
            values={[way]}
            look={way === account.lastSignInWay ? 'primary' : 'plain'}
            says={WAY_BUTTON_KEYS[way]}
          />
        )) ?? <Ask action="signInToAccount" look="primary" says="accountSignIn" />}
      </div>
      {suspended && <p>{t('deleteSuspendedBody')}</p>}
      <Ask action="deleteAccount" look="danger" says="accountDelete" />
    </>
  );
}

function SignedIn({ account }: AccountProps) {
  const { t } = useCard();
  // `createdOn` does more than fill a line: without it neither the download nor the deletion is
  // offered. A set `deletionDueOn` takes the delete button away too, since WaitingDeletion then
  // stands on top with the ways to keep the account. Entries in `unread` add a line but hide
  // nothing that was read.
  const { email, name, createdOn, documents, notices, unread } = account;
  return (
    <>
      <WaitingDeletion account={account} />
      {notices.map((notice, place) => (
        <Notice key={place} notice={notice} />
      ))}
      <dl>
        {email && <Fact name={t('accountEmail')} value={email} />}
        {name && <Fact name={t('accountName')} value={name} />}
      </dl>
      {createdOn && <p class="quiet">{t('accountCreated', { date: createdOn })}</p>}
      {documents.length > 0 && (
        <details>
          <summary>{t('accountDocuments')}</summary>
          {documents.map(({ document, version, acceptedOn: date }) => (
            <p key={document}>
              {t('documentAccepted', { document: t(DOCUMENT_NAMES[document]), version, date })}
            </p>
          ))}
        </details>
      )}
      {unread.length > 0 && <p class="problem">{t('accountPartNotRead')}</p>}
      <div class="ways">
        <Ask
          action="openAccountScreen"
          values={['computers']}
          look="primary"
          says="accountComputers"
        />
        <Ask action="readAccountAgain" says="retry" />
        {createdOn && <Ask action="downloadAccountDetails" says="accountExportButton" />}
        <Ask action="signOutAccount" says="accountSignOut" />
        {createdOn && !account.deletionDueOn && <Ask action="deleteAccount" says="accountDelete" />}
      </div>
    </>
  );
}

/**
 * The value takes its direction from its own characters through `bdi`, so a Latin address keeps
 * its order within right-to-left text.
 */
function Fact({ name, value }: { readonly name: string; readonly value: string }) {
  return (
    <div>
      <dt>{name}</dt>
      <dd>
        <bdi>{value}</bdi>
      </dd>
    </div>
  );
}

function Notice({ notice }: { readonly notice: AccountNotice }) {
  const { t } = useCard();
  // A notice carries only the values that its body needs. The empty defaults let one call serve
  // them all, as with a notice that has a `name` but no `date` or `when`.
  const { title, body, platform, name = '', date = '', when = '' } = notice;
  // Anything but 'macos', a missing platform included, is worded as Windows.
  const system = t(platform === 'macos' ? 'platformMac' : 'platformWindows');
  return (
    <div class="warning">
      <strong>{t(title)}</strong>
      <p>{t(body, { name, date, when, platform: system })}</p>
    </div>
  );
}
