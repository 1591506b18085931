import { h } from 'preact';
import { useLayoutEffect, useMemo } from 'preact/hooks';
import type {
  FrameButton,
  LocalWindowView,
  WindowAction,
  WindowScreen,
} from '../shared/contracts/local-window-contract.ts';
import { INTERFACE_LANGUAGES } from '../shared/interface-language.ts';
import { LANGUAGE_DIRECTION, LANGUAGE_NAMES } from '../shared/texts/shell-language.ts';
import { FrameButtons, FrameEdges } from '../shared/window-frame.tsx';
import { type CardContext, CurrentCard, useCard } from './card-context.ts';
import { CARDS } from './cards.ts';
import { wordsIn } from './words.ts';

interface CardWindowProps {
  readonly view: LocalWindowView;
  readonly act: CardContext['act'];
  /** Absent where the window has a frame of the system's own. */
  readonly pressFrame?: ((button: FrameButton) => void) | undefined;
}

/** One card in the middle of the window, and the languages below it. */
export function CardWindow({ view, act, pressFrame }: CardWindowProps) {
  const { language } = view;
  const card = useMemo(
    () => ({
      ...wordsIn(language),
      view,
      act,
      offers: (action: WindowAction) => view.actions.includes(action),
    }),
    [view, act],
  );
  // Before it is painted, else a card would be seen the wrong way round for a moment.
  useLayoutEffect(() => {
    const page = document.documentElement;
    page.lang = language;
    page.dir = LANGUAGE_DIRECTION[language];
    page.classList.toggle('over', view.over === true);
  }, [language, view.over]);
  return (
    <CurrentCard.Provider value={card}>
      <main>{drawn(view.screen, view)}</main>
      {card.offers('chooseLanguage') && <Languages />}
      {pressFrame && !view.over && <TitleBar press={pressFrame} />}
    </CurrentCard.Provider>
  );
}

/** The screen is handed over by itself, so that the card and its view are known to belong together. */
function drawn<Screen extends WindowScreen>(screen: Screen, view: LocalWindowView<Screen>) {
  return h(CARDS[screen], { key: screen, view });
}

function Languages() {
  const { t, act, language: current } = useCard();
  return (
    <nav class="languages" aria-label={t('language')}>
      {INTERFACE_LANGUAGES.map(language => (
        <button
          key={language}
          type="button"
          lang={language}
          aria-pressed={language === current}
          onClick={() => act('chooseLanguage', language)}
        >
          {LANGUAGE_NAMES[language]}
        </button>
      ))}
    </nav>
  );
}

/**
 * The frame of a window that has none: the person moves it by its bar and resizes it by its edges.
 * It comes last, so that the keyboard reaches the card first.
 */
function TitleBar({ press }: { readonly press: (button: FrameButton) => void }) {
  const { t } = useCard();
  const names = {
    minimize: t('menuMinimize'),
    zoom: t('resizeWindow'),
    close: t('menuCloseWindow'),
  };
  return (
    <>
      <header class="title-bar">
        <FrameButtons names={names} press={press} />
      </header>
      <FrameEdges />
    </>
  );
}
