import { shellLanguageFrom } from '../../../shared/texts/shell-language.ts';
import { buildLine } from '../build/this-build.ts';
import { startMenuTemplate } from '../menus/application-menu.ts';
import { createLocalStartWindow } from '../windows/local-start-window.ts';
import type { ProgramGround } from './program-ground.ts';

export type FirstCard = ReturnType<typeof openFirstCard>;

/** Shows the person that the program starts, long before it has been put together. */
export function openFirstCard(ground: ProgramGround) {
  const { desktop, config, cards, preferences, build, firstStart, quitRoad, log } = ground;
  const { startedHidden: hidden } = ground;
  const { application: app, channels, menus } = desktop;
  const system = shellLanguageFrom(app.languages());
  /** What it is drawn in; the person may choose another one on it. */
  const language = () => config.language ?? preferences.shellLanguage() ?? system;
  let isClosed = false;
  function closeByPerson() {
    isClosed = true;
    quitRoad.quit();
  }

  const card = createLocalStartWindow({
    maker: cards.maker,
    channels,
    language,
    chooseLanguage: chosen => void preferences.recordShellLanguage(chosen),
    firstStart,
    startedAtMs: ground.startedAtMs,
    hidden,
    onCloseByPerson: closeByPerson,
    log,
  });
  menus.setAboutPanel({ applicationVersion: app.version, version: build.mark });
  menus.setApplicationMenu(
    startMenuTemplate({ platform: app.platform, language: language(), quit: closeByPerson }),
  );
  card.open();
  quitRoad.bringForwardBy(card.forward);
  const how = [
    hidden && ' (started with the computer: not shown)',
    firstStart && ' (the first start of this build)',
  ];
  log(
    `start: the first card was asked for ${Math.round(performance.now())} ms after the program began${how.filter(Boolean).join('')}`,
  );
  const made = buildLine(build);
  if (made !== null) log(made);
  return Object.freeze({
    ...card,
    /** Started with the computer: nothing comes up before the person asks for it. */
    hidden,
    language,
    closeByPerson,
    /** The person closed the program before it had started. */
    closedByPerson: () => isClosed,
  });
}
