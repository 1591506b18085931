/*
 * Turns rows with click handlers into plain menu items for the host, and runs the right handler
 * when the host reports a choice. Handlers stay on this side in a map by item number; only the
 * numbers cross over. The application menu keeps its numbers until it is replaced, a popup only
 * until its host call settles. Both draw on one counter that never goes back, so a late report
 * about an old menu cannot run a handler of a newer one.
 */
import type { Host } from './host.ts';
import type { MenuItem, MenuRole } from './protocol/records.ts';
import type { Window } from './windows.ts';

export type { MenuRole } from './protocol/records.ts';

export type Menus = ReturnType<typeof createMenus>['menus'];

interface AboutPanelOptions {
  readonly applicationVersion: string;
  /** Which build of that version. */
  readonly version: string;
}

export type MenuRow =
  { readonly type: 'separator' } | { readonly role: MenuRole; readonly label: string } | CommandRow;

export interface CommandRow {
  readonly type?: 'normal' | 'radio' | 'checkbox';
  readonly id?: string;
  readonly label: string;
  /** True when absent. */
  readonly enabled?: boolean;
  readonly checked?: boolean;
  /** Such as `CmdOrCtrl+Q`. */
  readonly accelerator?: string;
  readonly click?: () => void;
  readonly submenu?: readonly MenuRow[];
}

export type MenuKeeper = ReturnType<typeof createMenus>;

export function createMenus(host: Host) {
  const actions = new Map<number, () => void>();
  let lastItem = 0;
  let current: readonly MenuRow[] | null = null;
  let currentItems: readonly number[] = [];

  // A number whose menu is forgotten, or whose row had no `click`, finds nothing here and is
  // ignored.
  host.on('menu.chosen', ({ item }) => actions.get(item)?.());

  /** Numbers every row that can be chosen; they are forgotten together with their menu. */
  function build(rows: readonly MenuRow[], numbers: number[]): readonly MenuItem[] {
    return rows.map((row): MenuItem => {
      if ('role' in row) return { kind: 'role', role: row.role, label: row.label };
      if (row.type === 'separator') return { kind: 'separator' };
      const { label } = row;
      const enabled = row.enabled ?? true;
      // The same `numbers` array goes down into submenus, so forgetting a menu covers its whole
      // tree. The submenu row takes no number itself: after `Open` as 1, a submenu with two plain
      // rows gives them 2 and 3, and the next plain row gets 4.
      if (row.submenu) return { kind: 'menu', label, enabled, items: build(row.submenu, numbers) };
      lastItem += 1;
      numbers.push(lastItem);
      if (row.click) actions.set(lastItem, row.click);
      return {
        kind: 'item',
        item: lastItem,
        label,
        enabled,
        ...(row.type === 'radio' ? { mark: 'radio' } : {}),
        ...(row.type === 'checkbox' ? { mark: 'check' } : {}),
        ...(row.checked === undefined ? {} : { checked: row.checked }),
        ...(row.accelerator ? { shortcut: shortcut(row.accelerator) } : {}),
      };
    });
  }

  const forget = (numbers: readonly number[]) => {
    for (const item of numbers) actions.delete(item);
  };

  function popup(rows: readonly MenuRow[], window: Window | null) {
    const numbers: number[] = [];
    const items = build(rows, numbers);
    // The handlers must live until the call settles, since the choice arrives as a separate event.
    // A failed popup is swallowed, but its numbers are still forgotten.
    host
      .call('menu.popup', { window: window?.id ?? null, items })
      .catch(() => {})
      .finally(() => forget(numbers));
  }

  return Object.freeze({
    menus: Object.freeze({
      /** Its shortcuts work in every window; null takes it away. */
      setApplicationMenu(rows: readonly MenuRow[] | null) {
        // The old handlers go first, so none of them can run once the new menu is sent. Null sends
        // an empty list, while `current` keeps the null.
        forget(currentItems);
        const numbers: number[] = [];
        host.tell('menu.application', { items: build(rows ?? [], numbers) });
        current = rows;
        currentItems = numbers;
      },
      applicationMenu: () => current,
      /** What the `about` row tells besides the program's name. */
      setAboutPanel: ({ applicationVersion, version }: AboutPanelOptions) =>
        host.tell('menu.about', { version: `${applicationVersion} (${version})` }),
      /** At the pointer. */
      popup: (rows: readonly MenuRow[], window?: Window) => popup(rows, window ?? null),
    }),
    popup,
  });
}

/** The host calls the Command key of a Mac `Ctrl`. */
function shortcut(accelerator: string): string {
  // The lookahead leaves the plus in place: `CmdOrCtrl+Q` and `Command+Q` both become `Ctrl+Q`,
  // and `Alt+F4` stays as it is.
  return accelerator.replace(/^(?:Cmd|Command)(?:OrCtrl|OrControl)?(?=\+)/, 'Ctrl');
}
