/*
 * Fills the place of a page with the reason why it failed and the buttons that fit, or with a
 * prompt while the view has no address. All of it follows from the view's present state: the
 * failure picks the heading, a second sentence if there is one, and the buttons, which act on the
 * same view.
 */
import { useRef } from 'preact/hooks';
import type { PageBridge } from '../../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { Act } from '../../desk/acts.tsx';
import { useKeptKeyboard } from '../../desk/kept-keyboard.ts';
import { filled, texts } from '../../words.ts';
import type { OutsideView } from '../page/outside-view.ts';
import type { Failure } from '../page/refusals.ts';
import { siteOf } from '../site-of.ts';
import { CopyAddress, TryEncrypted } from './address-acts.tsx';

interface PageFailureProps {
  readonly view: OutsideView;
  readonly program: PageBridge;
}

/** What stands in the place of a page that does not show: why, and what can be done. */
export function PageFailure({ view, program }: PageFailureProps) {
  const { address, failure } = view.page();
  // The box gets this ref only while there is a failure; otherwise `why.current` is null.
  const why = useRef<HTMLDivElement>(null);
  // The keyboard was for the page, and a screen reader says only what has it.
  useKeptKeyboard(why, failure);
  // The status box stays even when empty, as screen readers announce changes best in a region that
  // is already there. The first match decides the buttons: 'blocked' can only be copied, while
  // 'failed' falls through to the last one, which goes to the same address again.
  return (
    <>
      <div ref={failure && why} id="failure" role="status" tabIndex={-1} aria-labelledby="failure">
        {failure ? (
          <h2>{filled(texts[failure], { site: siteOf(address) })}</h2>
        ) : (
          !address && <p>{texts.whereTo}</p>
        )}
        {failure && WHY[failure] && <p>{WHY[failure]}</p>}
      </div>
      {failure && (
        <div class="buttons">
          {failure === 'unencrypted' ? (
            <TryEncrypted address={address} go={view.go} program={program} />
          ) : KEPT_OUT.has(failure) ? (
            <CopyAddress address={address} />
          ) : failure === 'answerGone' ? (
            <Act
              name={texts.backToForm}
              act={() => void (view.canGoBack() ? view.back() : view.go(address))}
            />
          ) : (
            <Act
              name={failure === 'documentElsewhere' ? texts.showDocument : texts.tryAgain}
              act={() => view.go(address)}
            />
          )}
        </div>
      )}
    </>
  );
}

/**
 * A failure without an entry, such as 'foreign', shows its heading alone.
 */
const WHY: Readonly<Partial<Record<Failure, string>>> = {
  failed: texts.failedWhy,
  errorAlone: texts.errorAloneWhy,
  answerGone: texts.answerGoneWhy,
  unencrypted: texts.unencryptedWhy,
  untrusted: texts.untrustedWhy,
  deceptive: texts.deceptiveWhy,
  blocked: texts.blockedWhy,
};

/** To try again would change nothing. */
const KEPT_OUT: ReadonlySet<Failure> = new Set(['deceptive', 'blocked', 'foreign']);
