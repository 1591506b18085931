import type { ComputerView, SignInView } from '../../shared/contracts/local-window-contract.ts';
import { useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';
import { ComputerFacts } from '../parts/computer-facts.tsx';
import { Steps } from '../parts/progress.tsx';
import { HeldTime } from './held-time.tsx';
import { SignInRefused } from './sign-in-refused.tsx';

/** The account is full: an old computer has to make room for this one. */
export function WayBack({ signIn }: { readonly signIn: SignInView }) {
  const { t } = useCard();
  const { computers, refusal } = signIn;
  return (
    <Card title={t('wayBackTitle')}>
      <p>{t('wayBackBody')}</p>
      {refusal?.code === 'not-found' ? (
        <p class="problem">{t('wayBackGone')}</p>
      ) : (
        <SignInRefused signIn={signIn} />
      )}
      {computers ? <Computers computers={computers} /> : <Steps step={t('busy')} />}
      <HeldTime signIn={signIn} />
      <Leave />
    </Card>
  );
}

function Computers({ computers }: { readonly computers: readonly ComputerView[] }) {
  const { t } = useCard();
  return (
    <>
      {!computers.some(({ removable }) => removable) && <p>{t('wayBackNoneRemovable')}</p>}
      <ul class="rows">
        {computers.map(computer => (
          <li key={computer.deviceId}>
            <ComputerFacts computer={computer} />
            {computer.removable ? (
              <Ask
                action="pickWayBackComputer"
                values={[computer.deviceId]}
                about={computer.deviceId}
              >
                {t('computerRemove')}
              </Ask>
            ) : (
              <small>{t('wayBackNotRemovable')}</small>
            )}
          </li>
        ))}
      </ul>
    </>
  );
}

export function WayBackConfirm({ signIn }: { readonly signIn: SignInView }) {
  const { t } = useCard();
  const { chosen } = signIn;
  return (
    <Card title={chosen ? t('removeComputerTitle', { name: chosen.name }) : t('wayBackTitle')}>
      <p>{t(chosen ? 'removeComputerBody' : 'wayBackGone')}</p>
      <div class="buttons">
        <Ask action="takeWayBack" look="primary">
          {t('wayBackRemove')}
        </Ask>
        <Ask action="pickWayBackComputer">{t('back')}</Ask>
      </div>
      <HeldTime signIn={signIn} />
      <Leave />
    </Card>
  );
}

function Leave() {
  const { t } = useCard();
  return (
    <div class="links">
      <Ask action="dropSignIn" look="link">
        {t('signInAnotherWay')}
      </Ask>
    </div>
  );
}
