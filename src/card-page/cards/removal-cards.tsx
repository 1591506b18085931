/*
 * Draws the removal of a workspace: one card that offers a backup, asks for proof and has a word
 * typed, and one for a removal that was left unfinished. The first takes its state from
 * view.removal, the second from the view itself. What can be pressed follows from the actions the
 * view offers.
 */
import { UI } from '../../shared/texts/window-texts.ts';
import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { Proof } from '../parts/proof.tsx';
import { TypedForm } from '../parts/typed.tsx';
import { useProblem } from '../parts/waits.ts';

export function RemoveWorkspaceCard({ view }: CardProps<'remove-workspace'>) {
  const { t } = useCard();
  const { step, proof, error, keychain } = view.removal;
  const problem = useProblem(error);
  // The step is the key, so each new step mounts a fresh card: it takes the focus anew and the
  // forms inside start over. While holdRefused is set, a warning stands in place of the backup,
  // the proof and the removal form; the links below remain.
  return (
    <Card key={step} title={t('removeWorkspaceTitle')}>
      {step === 'refused' ? (
        <Problem>{problem.text}</Problem>
      ) : (
        <p>{t(proof === 'none' ? 'removeWorkspaceNeverOpened' : 'removeWorkspaceBody')}</p>
      )}
      {keychain && step !== 'refused' && <p>{t('removeWorkspaceKeychain')}</p>}
      {view.holdRefused ? (
        <p class="warning">{t('holdRefusedBody')}</p>
      ) : (
        <>
          <div class="buttons">
            <Ask action="startBackup" says="removeWorkspaceBackupFirst" />
          </div>
          <Proof button={t('continue')} problem={error} />
          <TypedForm
            action="removeWorkspace"
            label={t('removeWorkspaceTypeWord', { word: UI.removeWorkspaceWord[view.language] })}
            kind="name"
            button={t('removeWorkspaceButton')}
            look="danger"
            problem={problem}
          />
        </>
      )}
      {view.busy && <output>{t('busy')}</output>}
      <div class="links">
        <Ask action="cancelRemoval" look="link" says="cancel" />
        <Ask action="closeOver" look="link" says="closeOver" />
      </div>
    </Card>
  );
}

/**
 * Whether keepWhatIsLeft is offered decides two things together: if it is, its button is drawn,
 * and if not, the removalUnfinishedLost text appears instead.
 */
export function RemovalUnfinishedCard() {
  const { view, t, offers } = useCard();
  const problem = useProblem(view.error);
  return (
    <Card title={t('removeWorkspaceTitle')}>
      <p>{t('removalUnfinishedBody')}</p>
      {!offers('keepWhatIsLeft') && <p>{t('removalUnfinishedLost')}</p>}
      <Problem>{problem.text}</Problem>
      <div class="buttons">
        <Ask action="finishRemoval" look="primary" says="removalUnfinishedFinish" />
        <Ask action="keepWhatIsLeft" says="removalUnfinishedKeep" />
      </div>
    </Card>
  );
}
