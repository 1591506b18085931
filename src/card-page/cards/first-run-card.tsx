/*
 * Leads through the first sign-in by drawing the card that fits the step in the view. Buttons only
 * send actions; a new view with another `step` is what moves the user on. FirstRunCard holds the
 * typed invitation code above the step cards and lends it to both that use it, choosing a way and
 * finishing a held sign-up. A view without `signIn` gets one plain button instead.
 */
import { useState } from 'preact/hooks';
import type { SignInView, SignInWay } from '../../shared/contracts/local-window-contract.ts';
import { plainInvitationCode, takesInvitationCode } from '../../shared/sign-in-ways.ts';
import { WAY_BUTTON_KEYS, WAY_NAME_KEYS } from '../../shared/texts/sign-in-way-texts.ts';
import { type CardProps, useCard } from '../card-context.ts';
import { Ask, Turn } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { useEscape } from '../parts/escape.ts';
import { AccessNotices, Notices } from '../parts/notices.tsx';
import { Steps } from '../parts/progress.tsx';
import { Field, type Typed, TypedForm } from '../parts/typed.tsx';
import { useProblem, useSecondsLeft } from '../parts/waits.ts';
import { HeldUntil } from './held-until.tsx';
import { SignInRefused } from './sign-in-refused.tsx';
import { WayBack, WayBackConfirm } from './way-back.tsx';

export function FirstRunCard({ view }: CardProps<'first-run'>) {
  const { signIn, firstRunNotices } = view;
  // Outlives the way through the browser, so that a refused one is mended and not typed anew.
  const typedCode = useState('');
  // Comes after the state hook, which has to run on every drawing whichever card is chosen.
  if (!signIn) return <OneWay notices={firstRunNotices} />;
  switch (signIn.step) {
    // These five share one key, so the same card stays in place, and only its text changes, as
    // sign-in goes from one to the next. Steps not named in this switch fall to the choice of a
    // way.
    case 'opening':
    case 'browser':
    case 'opening-again':
    case 'waiting':
    case 'working':
      return <UnderWay key="under-way" signIn={signIn} />;
    case 'held-code':
      return <HeldCode key="held-code" signIn={signIn} typedCode={typedCode} />;
    case 'way-back':
      return <WayBack key="way-back" signIn={signIn} />;
    case 'way-back-confirm':
      return <WayBackConfirm key="way-back-confirm" signIn={signIn} />;
    default:
      return (
        <ChooseWay key="choose" signIn={signIn} notices={firstRunNotices} typedCode={typedCode} />
      );
  }
}

interface NoticesProps {
  readonly notices: readonly string[] | undefined;
}

/** Where e-mail is the only way there is nothing to choose. */
function OneWay({ notices }: NoticesProps) {
  const { view, t, offers } = useCard();
  const problem = useProblem(view.error);
  // Waiting is read from whether cancelling is offered, and it goes before `busy` in the wording.
  // The changed key builds the card anew when waiting begins or ends.
  const isWaiting = offers('cancelSignIn');
  return (
    <Card key={isWaiting ? 'waiting' : 'asking'} title={t('firstRunTitle')}>
      <p>{t('firstRunBody')}</p>
      {isWaiting || view.busy ? (
        <Steps step={t(isWaiting ? 'firstRunWaiting' : 'busy')} />
      ) : (
        <AccessNotices />
      )}
      <Problem>{problem.text}</Problem>
      <div class="buttons">
        <Ask action="signIn" look="primary" disabled={problem.waits} says="firstRunButton" />
        <Ask action="cancelSignIn" says="cancel" />
      </div>
      <div class="links">
        <Ask action="restore" look="link" says="menuRestore" />
      </div>
      <Notices codes={notices} />
    </Card>
  );
}

function ChooseWay({ signIn, notices, typedCode }: SignInWithCode & NoticesProps) {
  const { view, t } = useCard();
  const [code, setCode] = typedCode;
  // Says only whether the code field is shown. Going back hides the field but keeps what was
  // typed; the buttons then pass an empty code, so a hidden one is not sent.
  const [hasCode, setHasCode] = useState(false);
  const problem = useProblem(view.error);
  // The last used way is the primary button, or the first in `ways` when there is no last one. A
  // last way that is not in the list leaves all of them plain.
  const { ways, lastWay: last } = signIn;
  // Escape has something to do only while the code field is up, where it leads back to the ways.
  useEscape(hasCode ? () => setHasCode(false) : undefined);
  return (
    <Card key={hasCode ? 'code' : 'ways'} title={t(hasCode ? 'inviteCodeTitle' : 'firstRunTitle')}>
      <p>{t(hasCode ? 'inviteCodeBody' : 'firstRunBody')}</p>
      <AccessNotices />
      <SignInRefused signIn={signIn} />
      <Problem>{problem.text}</Problem>
      {hasCode && <Field label={t('inviteCodeLabel')} kind="code" value={code} onValue={setCode} />}
      <div class="ways">
        {ways.map(way => (
          <Ask
            key={way}
            action="signIn"
            values={valuesFor(way, hasCode ? code : '')}
            look={way === (last ?? ways[0]) ? 'primary' : 'plain'}
            says={WAY_BUTTON_KEYS[way]}
          />
        ))}
      </div>
      {hasCode && <p class="quiet">{t('inviteCodeEmailNote')}</p>}
      {!hasCode && last && (
        <p class="quiet">{t('signInLastTime', { way: t(WAY_NAME_KEYS[last]) })}</p>
      )}
      <div class="links">
        <Turn onTurn={() => setHasCode(!hasCode)} says={hasCode ? 'back' : 'inviteCodeLink'} />
        {!hasCode && <Ask action="restore" look="link" says="menuRestore" />}
      </div>
      <Notices codes={notices} />
    </Card>
  );
}

/**
 * Builds the values for `signIn`. The code is brought to its plain form before the test, so one
 * that comes out empty is left off. With a plain code of 'ABC', a way that takes codes gives [way,
 * 'ABC'] and one that does not gives [way].
 */
function valuesFor(way: SignInWay, code: string): readonly string[] {
  const plain = plainInvitationCode(code);
  return plain !== '' && takesInvitationCode(way) ? [way, plain] : [way];
}

function UnderWay({ signIn }: { readonly signIn: SignInView }) {
  const { t, duration } = useCard();
  const { step, way, waitSeconds = 0 } = signIn;
  // The view gives seconds and the countdown takes milliseconds, so 30 becomes 30000. An absent
  // wait counts as 0.
  const left = useSecondsLeft(waitSeconds * 1000, step);
  // Partial on purpose: a step without an entry, such as 'working', falls back to the busy text.
  const says: Partial<Record<SignInView['step'], string>> = {
    opening: t('signInPreparing'),
    browser: t('firstRunWaiting'),
    'opening-again': t('signInOpeningAgain'),
    waiting: t('signInMoment', { time: duration(left) }),
  };
  return (
    <Card title={t('firstRunTitle')}>
      <Steps step={says[step] ?? t('busy')} />
      {step === 'browser' && way && way !== 'email' && (
        <p>{t('signInPressProviderOnPage', { way: t(WAY_NAME_KEYS[way]) })}</p>
      )}
      <div class="buttons">
        <Ask action="cancelSignIn" says="cancel" />
      </div>
    </Card>
  );
}

interface SignInWithCode {
  readonly signIn: SignInView;
  /**
   * The value and setter lent by FirstRunCard, so a code typed while choosing a way is handed on
   * to the held sign-up form.
   */
  readonly typedCode: Typed;
}

/** The service keeps the sign-in of a new person until the invitation code comes. */
function HeldCode({ signIn, typedCode }: SignInWithCode) {
  // Sends `continueSignUp` and not `signIn`: the way was already chosen, and only the code is
  // still to come.
  const { t } = useCard();
  return (
    <Card title={t('heldCodeTitle')}>
      <p>{t('heldCodeBody')}</p>
      <SignInRefused signIn={signIn} />
      <TypedForm
        action="continueSignUp"
        label={t('inviteCodeLabel')}
        kind="code"
        button={t('continue')}
        typed={typedCode}
      />
      <HeldUntil signIn={signIn} />
    </Card>
  );
}
