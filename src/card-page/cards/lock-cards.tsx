/*
 * Draws the ways into a locked workspace: by PIN, or by recovery key where the PIN is of no use or
 * an installation has to be recovered. RecoveryKeyEntry is the shared key page; its callers choose
 * the texts, the action the typed key is sent with, and whether there is a page to go back to. The
 * PIN form and the key form both read view.error, and unlessAbout drops from each what concerns
 * the other. usesKey and hasNoKey only turn pages within a card.
 */
import { useState } from 'preact/hooks';
import type { CodedProblem, WindowAction } from '../../shared/contracts/local-window-contract.ts';
import type { UiKey } from '../../shared/texts/window-texts.ts';
import { type CardProps, useCard } from '../card-context.ts';
import { Ask, Turn } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';
import { useEscape } from '../parts/escape.ts';
import { AccessNotices } from '../parts/notices.tsx';
import { TypedForm } from '../parts/typed.tsx';
import { useProblem } from '../parts/waits.ts';

export function LockedCard() {
  const { view, t } = useCard();
  const [usesKey, setUsesKey] = useState(false);
  // Kept here, so that a wait runs on while the person looks for the recovery key.
  const problem = useProblem(unlessAbout(/^LOCAL_RECOVERY_/, view.error));
  // The hooks stand above this return, so the same ones run in the same order on both pages.
  if (usesKey) {
    return (
      <RecoveryKeyEntry
        title="forgotPin"
        body="forgotPinBody"
        action="unlockWithRecoveryKey"
        onBack={() => setUsesKey(false)}
      />
    );
  }
  return (
    <Card title={t('lockedTitle')}>
      <p>{t('lockedBody')}</p>
      <AccessNotices />
      <TypedForm
        action="unlock"
        label={t('pinLabel')}
        kind="pin"
        button={t('lockedButton')}
        problem={problem}
      />
      <div class="links">
        <Turn onTurn={() => setUsesKey(true)} says="forgotPin" />
      </div>
    </Card>
  );
}

/**
 * No onBack is given, since there is no PIN form to return to; Escape asks for closeOver instead.
 */
export const PinUnreadableCard = () => (
  <RecoveryKeyEntry
    title="pinUnreadableTitle"
    body="pinUnreadableBody"
    action="unlockWithRecoveryKey"
  />
);

/**
 * ofBackup changes only the words. Both cases send the key with recoverInstallation.
 */
export const RecoverKeyCard = ({ view }: CardProps<'recover-key'>) => (
  <RecoveryKeyEntry
    title="recoverKeyTitle"
    body={view.ofBackup ? 'backupKeyBody' : 'recoverKeyBody'}
    action="recoverInstallation"
    button={view.ofBackup ? 'restoreButton' : 'recoverKeyButton'}
  />
);

interface RecoveryKeyEntryProps {
  readonly title: UiKey;
  readonly body: UiKey;
  readonly action: WindowAction;
  readonly button?: UiKey;
  /**
   * Given only where the caller has a page of its own to return to; it adds a back button and
   * takes over Escape.
   */
  readonly onBack?: () => void;
}

export function RecoveryKeyEntry(props: RecoveryKeyEntryProps) {
  const { title, body, action, button = 'useRecoveryKey', onBack } = props;
  const { view, t, offers, act } = useCard();
  const [hasNoKey, setHasNoKey] = useState(false);
  // Why the PIN or the computer's own key does not open the workspace is told by the card itself.
  const problem = useProblem(unlessAbout(/^LOCAL_(PIN|KEY)_/, view.error));
  // Escape leaves the innermost page first: from NoWayIn to the key field, from there to onBack if
  // given, else closeOver is asked for.
  useEscape(hasNoKey ? () => setHasNoKey(false) : (onBack ?? (() => act('closeOver'))));
  if (hasNoKey) return <NoWayIn key="none" onFoundKey={() => setHasNoKey(false)} />;
  return (
    <Card key="key" title={t(title)}>
      <p>{t(body)}</p>
      <AccessNotices />
      <TypedForm
        action={action}
        label={t('recoveryKeyLabel')}
        kind="key"
        button={t(button)}
        problem={problem}
      />
      <div class="links">
        {onBack && <Turn onTurn={onBack} says="back" />}
        <Ask action="closeOver" look="link" says="back" />
        {offers('showProfileFolder') && (
          <Turn onTurn={() => setHasNoKey(true)} says="noRecoveryKeyLink" />
        )}
        <Ask action="quit" look="link" says="close" />
      </div>
    </Card>
  );
}

/** What the PIN was refused for holds nothing against the recovery key, nor the other way round. */
function unlessAbout(codes: RegExp, error: CodedProblem | null): CodedProblem | null {
  // No error and a matching one both give null. With /^LOCAL_RECOVERY_/ a code that starts so is
  // dropped and one that starts with LOCAL_PIN_ passes. The patterns carry no g flag, so test
  // remembers no position between draws.
  return error && !codes.test(error.code) ? error : null;
}

/** For a person who has neither the PIN nor the recovery key. */
function NoWayIn({ onFoundKey }: { readonly onFoundKey: () => void }) {
  // RecoveryKeyEntry links here only while showProfileFolder is offered, so the folder button has
  // something to do.
  const { t } = useCard();
  return (
    <Card title={t('noWayInTitle')}>
      <p>{t('noWayInBody')}</p>
      <p>{t('noWayInStillBody')}</p>
      <p>{t('noWayInStartOverBody')}</p>
      <div class="buttons">
        <Turn look="primary" onTurn={onFoundKey} says="noWayInFoundKey" />
        <Ask action="showProfileFolder" says="noWayInShowFolder" />
      </div>
    </Card>
  );
}
