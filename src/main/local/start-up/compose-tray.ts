import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { installLocalTray, type TrayRow } from '../menus/local-tray.ts';
import { followScreenScale, makeTrayImage } from '../menus/tray-picture.ts';
import type { ComingForward } from './coming-forward.ts';
import type { SelfUpdate } from './compose-updates.ts';
import type { ShellGround } from './shell-ground.ts';

interface Others extends Pick<ComingForward, 'isInFront' | 'bringToFront' | 'showAccount'> {
  readonly application: LocalApplication;
  readonly quit: () => void;
  readonly selfUpdate: SelfUpdate | null;
}

/** The icon near the clock, until the program quits. */
export function composeTray(
  { desktop, build, log }: ShellGround,
  { application, isInFront, bringToFront, showAccount, quit, selfUpdate }: Others,
): void {
  const { application: app, displays, trays } = desktop;
  const { platform } = app;
  const spoken = () => application.current().language;
  const icon = safely(() => readFileSync(join(app.resources, 'icons', '256.png')), null);
  const pictureFor = (scaleFactor: number) => makeTrayImage(icon, platform, scaleFactor);
  const scaleFactor = () => displays.primary().scaleFactor;

  function create() {
    const picture = pictureFor(scaleFactor());
    if (picture === null) return null;
    const tray = trays.create(picture, build.label);
    const unfollow = followScreenScale({
      platform,
      scaleFactor,
      apply(next) {
        const other = pictureFor(next);
        if (other && !tray.isDestroyed()) tray.setPicture(other);
      },
      watch: changed => displays.on('changed', changed),
      log,
    });
    return {
      ...tray,
      destroy() {
        unfollow();
        tray.destroy();
      },
    };
  }

  function between(): readonly TrayRow[] {
    const updates = selfUpdate?.trayRows() ?? [];
    if (!isInFront()) return updates;
    const language = spoken();
    const signIn = { label: UI.traySignIn[language], click: showAccount };
    const lock = { label: UI.menuLockNow[language], click: application.lockNow };
    return [...updates, ...(application.signInAgainWanted() ? [signIn] : []), lock];
  }

  const remove = installLocalTray({
    create,
    words: () => ({
      tooltip: build.label,
      show: UI.trayShow[spoken()],
      close: UI.close[spoken()],
    }),
    show: bringToFront,
    close: quit,
    between,
    clickOpensMenu: platform === 'darwin',
    log,
  });
  app.on('will-quit', remove);
}
