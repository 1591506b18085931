/*
 * Puts the icon near the clock up early and lets its meaning change later. What a click, a close
 * and the rows between them do is read from one shared variable at the moment of use. It starts
 * with the first card's functions, and serve replaces it as a whole once the program is composed.
 * The picture follows the screen's scale for as long as the icon stands.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { installLocalTray, type LocalTrayPorts, type TrayRow } from '../menus/local-tray.ts';
import { followScreenScale, makeTrayImage } from '../menus/tray-picture.ts';
import type { ComingForward } from './coming-forward.ts';
import type { SelfUpdate } from './compose-updates.ts';
import type { FirstCard } from './first-card.ts';
import type { ProgramGround } from './program-ground.ts';

interface Others extends Pick<ComingForward, 'isInFront' | 'bringToFront' | 'showAccount'> {
  readonly application: LocalApplication;
  readonly quit: () => void;
  readonly selfUpdate: SelfUpdate | null;
}

export type ProgramTray = ReturnType<typeof openTray>;

interface TrayUse extends Pick<LocalTrayPorts, 'show' | 'close'> {
  readonly language: () => InterfaceLanguage;
  readonly between: () => readonly TrayRow[];
}

/** The icon near the clock. Notices may come from it from the first card on until all has stopped. */
export function openTray(
  { desktop, build, log }: ProgramGround,
  { language, forward, closeByPerson }: FirstCard,
) {
  const { application: app, displays, trays } = desktop;
  const { platform } = app;
  // While only the card exists, the icon shows or closes the card and has no further rows.
  let use: TrayUse = { language, show: forward, close: closeByPerson, between: () => [] };
  const icon = safely(() => readFileSync(join(app.resources, 'icons', '256.png')), null);
  const pictureFor = (scaleFactor: number) => makeTrayImage(icon, platform, scaleFactor);
  const scaleFactor = () => displays.primary().scaleFactor;

  function create() {
    const picture = pictureFor(scaleFactor());
    // Without a picture no icon is created, and the installer of the tray is told so by null.
    if (picture === null) return null;
    const tray = trays.create(picture, build.label);
    const unfollow = followScreenScale({
      platform,
      scaleFactor,
      apply(next) {
        const other = pictureFor(next);
        // A scale without a picture keeps the old one. The change may also arrive after the tray
        // has gone, hence the second test.
        if (other && !tray.isDestroyed()) tray.setPicture(other);
      },
      watch: changed => displays.on('changed', changed),
      log,
    });
    return {
      ...tray,
      // Following ends before the tray goes, so that no change of scale is applied to a destroyed
      // one.
      destroy() {
        unfollow();
        tray.destroy();
      },
    };
  }

  const tray = installLocalTray({
    create,
    words: () => ({
      tooltip: build.label,
      show: UI.trayShow[use.language()],
      close: UI.close[use.language()],
    }),
    // Wrapped in a function instead of passing use.show itself, which would tie the icon to the
    // first card for good.
    show: () => use.show(),
    close: () => use.close(),
    between: () => use.between(),
    clickOpensMenu: platform === 'darwin',
    log,
  });
  // The icon rests when the quit is about to happen and is removed only at the quit itself, which
  // comes later.
  app.on('will-quit', tray.rest);
  app.on('quit', tray.remove);
  return Object.freeze({
    /** What it does once the program has been put together. */
    serve(others: Others) {
      use = useOf(others);
    },
  });
}

function useOf({
  application,
  isInFront,
  bringToFront,
  showAccount,
  quit,
  selfUpdate,
}: Others): TrayUse {
  const language = () => application.current().language;
  return {
    language,
    show: bringToFront,
    close: quit,
    // With the workspace locked or covered, only the rows about updates remain. In front, they are
    // followed by the sign-in row, if a new sign-in is wanted, and by the lock, which then stands
    // last.
    between() {
      const updates = selfUpdate?.trayRows() ?? [];
      if (!isInFront()) return updates;
      const signIn = { label: UI.traySignIn[language()], click: showAccount };
      const lock = { label: UI.menuLockNow[language()], click: application.lockNow };
      return [...updates, ...(application.signInAgainWanted() ? [signIn] : []), lock];
    },
  };
}
