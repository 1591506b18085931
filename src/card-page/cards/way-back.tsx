/*
 * Draws the two cards by which a full account makes room: WayBack lists the computers, and
 * WayBackConfirm asks again about the chosen one. A press in the list sends pickWayBackComputer
 * with the deviceId, and the choice comes back in signIn.chosen. The same action without a value
 * is what the back button and Escape send.
 */
import type { ComputerView, SignInView } from '../../shared/contracts/local-window-contract.ts';
import { useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';
import { ComputerFacts, ComputerTimes } from '../parts/computer-facts.tsx';
import { useEscape } from '../parts/escape.ts';
import { Steps } from '../parts/progress.tsx';
import { HeldUntil } from './held-until.tsx';
import { SignInRefused } from './sign-in-refused.tsx';

/** The account is full: an old computer has to make room for this one. */
export function WayBack({ signIn }: { readonly signIn: SignInView }) {
  const { t } = useCard();
  // Until computers is there, a busy step holds its place; an empty list counts as there. A
  // not-found refusal gets words of its own instead of those of SignInRefused.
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
      <HeldUntil signIn={signIn} />
    </Card>
  );
}

function Computers({ computers }: { readonly computers: readonly ComputerView[] }) {
  const { t } = useCard();
  // some is false for an empty list as well, so the wayBackNoneRemovable text also covers that
  // case. The remove buttons all say the same, so each points by about to the deviceId that
  // ComputerFacts sets as the id of the name.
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
                says="computerRemove"
              />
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
  const { t, act } = useCard();
  // Without a chosen computer the card falls back to the general title and the wayBackGone text,
  // and the paragraph for the times stays empty.
  const { chosen } = signIn;
  useEscape(() => act('pickWayBackComputer'));
  return (
    <Card title={chosen ? t('removeComputerTitle', { name: chosen.name }) : t('wayBackTitle')}>
      <p>{chosen && <ComputerTimes computer={chosen} />}</p>
      <p>{t(chosen ? 'removeComputerBody' : 'wayBackGone')}</p>
      <div class="buttons">
        <Ask action="takeWayBack" look="primary" says="wayBackRemove" />
        <Ask action="pickWayBackComputer" says="back" />
      </div>
      <HeldUntil signIn={signIn} />
    </Card>
  );
}
