import type { CodedProblem } from '../../shared/contracts/local-window-contract.ts';
import { useCard } from '../card-context.ts';
import { TypedForm } from './typed.tsx';
import { useProblem } from './waits.ts';

interface ProofProps {
  readonly button: string;
  readonly look?: 'primary' | 'danger';
  readonly problem: CodedProblem | null;
}

/** The proof that it is the person who asks, by the PIN or the recovery key as the card wants it. */
export function Proof({ problem, ...look }: ProofProps) {
  const { t } = useCard();
  const props = { ...look, problem: useProblem(problem) };
  return (
    <>
      <TypedForm action="confirmPin" label={t('pinLabel')} kind="pin" {...props}>
        <p class="quiet">{t('pinProofBody')}</p>
      </TypedForm>
      <TypedForm
        action="confirmRecoveryKeyProof"
        label={t('recoveryKeyLabel')}
        kind="key"
        {...props}
      >
        <p class="quiet">{t('proofKeyBody')}</p>
      </TypedForm>
    </>
  );
}
