import type { Menus } from '../../../platform/menus.ts';
import { type MenuOptions, menuTemplate } from './application-menu.ts';

export interface DrawnMenu {
  /** To be called whenever something that the menu shows may have changed. */
  render(): void;
  /** Draws it anew even if nothing seems to have changed. */
  redraw(): void;
}

export interface DrawnMenuPorts {
  readonly menus: Pick<Menus, 'setApplicationMenu'>;
  readonly options: MenuOptions;
}

/** Keeps the application's menu true without building it at every change of the application. */
export function drawnMenu({ menus, options }: DrawnMenuPorts): DrawnMenu {
  const { application, removal, idleLock, openAtLogin } = options;
  let lastState = '';
  let last = '';

  function render() {
    const state = [
      options.language(),
      application.workspaceOpen(),
      options.covered?.(),
      removal?.available(),
      idleLock?.current(),
    ].join('|');
    if (state !== lastState) {
      lastState = state;
      // The person may have changed it in the computer's own settings; a change is drawn by `redraw`.
      void openAtLogin?.read();
    }
    const all = `${state}|${openAtLogin?.current()}`;
    if (all === last) return;
    last = all;
    menus.setApplicationMenu(menuTemplate(options));
  }

  return Object.freeze({
    render,
    redraw() {
      last = '';
      render();
    },
  });
}
