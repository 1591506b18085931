import type { MenuRow, Menus } from '../../../platform/menus.ts';
import { type MenuOptions, menuTemplate } from './application-menu.ts';

export type DrawnMenu = ReturnType<typeof drawnMenu>;

interface DrawnMenuPorts {
  readonly menus: Pick<Menus, 'setApplicationMenu'>;
  readonly options: MenuOptions;
}

/** Keeps the application's menu true, and sets it only when something in it has changed. */
export function drawnMenu({ menus, options }: DrawnMenuPorts) {
  let last = '';

  function draw(rows: readonly MenuRow[]) {
    last = JSON.stringify(rows);
    menus.setApplicationMenu(rows);
  }

  return Object.freeze({
    /** To be called whenever something that the menu shows may have changed. */
    render() {
      const rows = menuTemplate(options);
      if (JSON.stringify(rows) === last) return;
      draw(rows);
      for (const setting of Object.values(options.settings)) void setting?.read?.();
    },
    /** To be called when the computer told how a setting stands: it is not asked once more. */
    redraw: () => draw(menuTemplate(options)),
  });
}
