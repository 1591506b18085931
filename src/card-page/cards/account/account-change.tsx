/*
 * Draws the card on which the person confirms one change of the account: a title, what the change
 * means, and the proof. `useTitle` and `ChangeBody` both switch on `change.kind`, so a new kind
 * has to be considered in each; one that they don't know gets a general title and no body.
 * Deletions also hold back the proof until a box is ticked. A change of the PIN has its own card,
 * where the form for the new PIN takes the place of the proof.
 */
import { useState } from 'preact/hooks';
import { BUILD_VALUES } from '../../../shared/build-values.ts';
import { WAY_NAME_KEYS } from '../../../shared/texts/sign-in-way-texts.ts';
import { useCard } from '../../card-context.ts';
import { Ask } from '../../parts/ask.tsx';
import { Card } from '../../parts/card.tsx';
import { ComputerTimes } from '../../parts/computer-facts.tsx';
import { NewPin } from '../../parts/new-pin.tsx';
import { Proof } from '../../parts/proof.tsx';
import { Tick } from '../documents-card.tsx';
import { type AccountProps, CloseOver, screenBehind, WorkspaceAccount } from './account-screen.tsx';
import { DeletionFacts } from './deletion.tsx';

/** One change of the account: what it means, and the proof that it is the person who asks. */
export function AccountChangeCard({ account }: AccountProps) {
  const { view, t, offers } = useCard();
  // Lives only in the mounted card. `AccountCard` puts the kind into the key, so a tick given for
  // one kind of change never counts for another.
  const [understood, setUnderstood] = useState(false);
  const { change, pinError, freshStep, keyMadeThisRun } = account;
  const isDeletion = change?.kind === 'delete' || change?.kind === 'delete-suspended';
  // Other changes show the proof at once; both kinds of deletion draw it only after the tick.
  const mayProve = !isDeletion || understood;
  // `useTitle` is a hook, so this point must be reached in every render: an early return above it
  // would change the order of the hooks.
  return (
    <Card title={useTitle(account)}>
      <ChangeBody account={account} />
      {isDeletion && !freshStep && !keyMadeThisRun && (
        <>
          <DeletionFacts />
          <Tick checked={understood} onTick={setUnderstood}>
            {t('deleteUnderstand')}
          </Tick>
        </>
      )}
      {view.holdRefused && <p class="warning">{t('holdRefusedBody')}</p>}
      {keyMadeThisRun && <p class="warning">{t('keyMadeThisRunBody')}</p>}
      {offers('startFreshSignIn') && <p>{t('reauthBody')}</p>}
      {mayProve && (
        <Proof
          button={t(isDeletion ? 'deleteButton' : 'continue')}
          look={isDeletion ? 'danger' : 'primary'}
          problem={pinError}
        />
      )}
      <div class="buttons">
        <Ask action="startFreshSignIn" look="primary" says="reauthContinue" />
        <Ask action="quit" says="close" />
        <Ask action="openAccountScreen" values={[screenBehind(account)]} says="cancel" />
      </div>
      <CloseOver />
    </Card>
  );
}

/** The PIN of now is the proof, so that whoever was watched has a new one at once. */
export function ChangePin({ account }: AccountProps) {
  // A refused hold replaces the form here, while `AccountChangeCard` shows the same warning above
  // its proof.
  const { view, t } = useCard();
  return (
    <Card title={t('pinChangeTitle')}>
      <p>{t('pinSetupBody')}</p>
      {view.holdRefused ? (
        <p class="warning">{t('holdRefusedBody')}</p>
      ) : (
        <NewPin action="changePin" refusal={account.pinError} />
      )}
      <CloseOver>
        <Ask action="openAccountScreen" values={['account']} look="link" says="back" />
      </CloseOver>
    </Card>
  );
}

function useTitle({ change, freshStep, proofStep }: AccountProps['account']): string {
  const { t } = useCard();
  // Outranks the kind: during the fresh step the title is about signing in again, whatever is to
  // be changed.
  if (freshStep) return t('reauthTitle');
  switch (change?.kind) {
    case 'remove':
      return t('removeComputerTitle', { name: change.name });
    case 'keep-remove':
      return t('deletionKeepAndRemove', { name: change.name });
    case 'rename':
      return t('computerRename');
    case 'delete':
    case 'delete-suspended':
      return t('deleteTitle');
    case 'export':
      return t('accountExportButton');
    case 'sign-in':
      return t('signInAgainButton');
    case 'recovery-key':
      return t('recoveryKeyRenewTitle');
    // Comes into play without a change, or for a kind that has no title here, such as `pin`, which
    // `AccountCard` sends to `ChangePin`. The title then names the proof: the recovery key in step
    // `key`, otherwise the PIN.
    default:
      return t(proofStep === 'key' ? 'recoveryCheckTitle' : 'pinProofTitle');
  }
}

/**
 * Says what the change means, above any warnings and the proof.
 */
function ChangeBody({ account }: AccountProps) {
  const { t } = useCard();
  const { change, computers } = account;
  const { privacyAddress: address } = BUILD_VALUES;
  switch (change?.kind) {
    case 'remove':
    case 'keep-remove': {
      // The change brings only an id and a name, so the times are looked up in the list. If the
      // computer is not in it, they are left out and the explanation still stands.
      const computer = computers.find(({ deviceId }) => deviceId === change.deviceId);
      return (
        <>
          <p>{computer && <ComputerTimes computer={computer} />}</p>
          <p>{t('removeComputerBody')}</p>
        </>
      );
    }
    // Shown in addition to the facts that the card draws for both kinds of deletion.
    case 'delete-suspended':
      return <p>{t('deletionWaitingSuspendedBody')}</p>;
    // A name may run in the other direction than the page's language, and `bdi` keeps it from
    // reordering what surrounds it.
    case 'rename':
      return (
        <p>
          <bdi>{change.name}</bdi>
        </p>
      );
    // The second paragraph names an address to write to, so a build without one leaves it out.
    case 'export':
      return (
        <>
          <p>{t('accountExportBody')}</p>
          {address && <p>{t('accountExportRest', { address })}</p>}
        </>
      );
    // Shows which account the workspace belongs to, and the way of signing in only where the
    // change names one.
    case 'sign-in':
      return (
        <>
          <WorkspaceAccount account={account} />
          {change.way && <p>{t('signInAgainWay', { way: t(WAY_NAME_KEYS[change.way]) })}</p>}
        </>
      );
    case 'recovery-key':
      return <p>{t('recoveryKeyRenewBody')}</p>;
    // Plain `delete` ends here too, since `DeletionFacts` in the card already explains it.
    default:
      return null;
  }
}
