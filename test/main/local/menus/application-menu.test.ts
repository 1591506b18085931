/*
 * Builds the application menu from options that stand in for the running program, and checks which
 * rows it offers and what they do. `outline` turns rows into short words, so a whole menu can be
 * compared as one line, while `command` finds a row by its id so that a test can press it. What
 * the presses cause is gathered in `done`. The last test passes the same kind of options to the
 * part that draws the menu, and counts how often it draws.
 */
import { expect, it } from 'vitest';
import {
  type MenuOptions,
  menuTemplate,
  startMenuTemplate,
} from '../../../../src/main/local/menus/application-menu.ts';
import { drawnMenu } from '../../../../src/main/local/menus/drawn-menu.ts';
import type { CommandRow, MenuRow } from '../../../../src/platform/menus.ts';
import { recordOf } from '../../../../src/shared/record-of.ts';
import { SETTING_NAMES } from '../../../../src/shared/settings.ts';

/**
 * A setting that is undefined has no row in the menu.
 */
const NO_SETTINGS = recordOf(SETTING_NAMES, () => undefined);

/**
 * The changes are spread last and replace whole groups: a changed `settings` has to bring all its
 * entries, which is why NO_SETTINGS is spread into it again.
 */
function rig(changed: Partial<MenuOptions> = {}) {
  const done: unknown[] = [];
  const options: MenuOptions = {
    platform: 'linux',
    language: () => 'en',
    application: { workspaceOpen: () => true, lockNow: async () => void done.push('lock') },
    backups: {
      backUp: async () => void done.push('back up'),
      // Always fails. The menu has to catch this itself, or the rejection would surface as an
      // unhandled error in the test run.
      restore: () => Promise.reject(new Error('shown by the cards')),
    },
    quit: () => done.push('quit'),
    openAccount: () => done.push('account'),
    settings: {
      ...NO_SETTINGS,
      idleLock: { current: () => 30, choose: async minutes => void done.push(minutes) },
      openAtLogin: { current: () => true, choose: on => done.push(on) },
    },
    removal: { available: () => true, open: () => done.push('remove') },
    ...changed,
  };
  return { options, done };
}

/** Each row in a word: its id or role, (greyed) or [ticked]. */
function outline(rows: readonly MenuRow[] | undefined): readonly string[] {
  return (rows ?? []).map(row => {
    // Rows with a role have no id here, so they are told apart first. Further down greyed goes
    // before ticked: a row that is both appears in round brackets.
    if ('role' in row) return row.role;
    if (row.type === 'separator') return '-';
    const id = row.id ?? '?';
    if (row.enabled === false) return `(${id})`;
    return row.checked ? `[${id}]` : id;
  });
}

const command = (rows: readonly MenuRow[] | undefined, id: string) => {
  const found = (rows ?? []).find((row): row is CommandRow => 'id' in row && row.id === id);
  // Stops the test with the missing id, where an optional click on nothing would pass unnoticed.
  if (!found) throw new Error(`No row ${id}.`);
  return found;
};
const kelvora = (options: MenuOptions) => command(menuTemplate(options), 'kelvora').submenu;

// A lock greys what needs the open workspace but leaves the removal usable; a cover greys that
// too. What the program does not offer is left out instead of greyed, and a group that becomes
// empty takes its separator with it.
it.each<[string, Partial<MenuOptions>, string]>([
  [
    'an open workspace',
    {},
    'lock idle-lock [open-at-login] account - back-up restore - remove-workspace - close',
  ],
  [
    'a locked one',
    { application: { workspaceOpen: () => false, lockNow: async () => {} } },
    '(lock) idle-lock [open-at-login] (account) - (back-up) (restore) - remove-workspace - close',
  ],
  [
    'a covered one',
    { covered: () => true },
    '(lock) idle-lock [open-at-login] (account) - (back-up) (restore) - (remove-workspace) - close',
  ],
  [
    'a program that offers little',
    { openAccount: undefined, settings: NO_SETTINGS, removal: undefined },
    'lock - back-up restore - close',
  ],
  [
    'macOS',
    { platform: 'darwin', settings: NO_SETTINGS, removal: undefined },
    'about - lock account - back-up restore - hide hide-others show-all - close',
  ],
])('offers the commands of %s', (_, changed, rows) => {
  expect(outline(kelvora(rig(changed).options)).join(' ')).toBe(rows);
});

it('ticks the one idle time that holds, and runs what is pressed', async () => {
  const { options, done } = rig();
  const rows = kelvora(options);
  const times = command(rows, 'idle-lock').submenu;
  expect(outline(times)).toEqual([
    'idle-lock-never',
    'idle-lock-15',
    '[idle-lock-30]',
    'idle-lock-60',
  ]);
  // Never is handed on as null, not as a number of minutes.
  command(times, 'idle-lock-never').click?.();
  // The setting is on at first, so pressing open-at-login asks for the opposite and leaves false.
  for (const id of ['open-at-login', 'lock', 'restore', 'remove-workspace', 'close']) {
    command(rows, id).click?.();
  }
  // Gives the asynchronous actions, and the rejected restore among them, a turn to finish.
  await new Promise(setImmediate);
  // Six presses leave five entries, as the failing restore adds none. Both sides are sorted
  // because the order is not part of the check.
  expect(done.sort()).toEqual([false, 'lock', null, 'quit', 'remove'].sort());
});

it('gives the first card a menu on macOS alone, with a way to quit', () => {
  const quit = () => {};
  expect(startMenuTemplate({ platform: 'win32', language: 'he', quit })).toBeNull();
  // The fallback to an empty list makes a missing menu fail in `command`, with the id it looked
  // for.
  const rows = startMenuTemplate({ platform: 'darwin', language: 'he', quit }) ?? [];
  const first = command(rows, 'kelvora').submenu;
  expect(outline(first).join(' ')).toBe('about - hide hide-others show-all - close');
  expect(command(first, 'close')).toMatchObject({ accelerator: 'Command+Q', click: quit });
});

it('is drawn when something in it changed, and only then', () => {
  let open = false;
  let reads = 0;
  const drawn: unknown[] = [];
  const { options } = rig({
    application: { workspaceOpen: () => open, lockNow: async () => {} },
    settings: {
      ...NO_SETTINGS,
      openAtLogin: {
        current: () => false,
        choose() {},
        read() {
          reads += 1;
        },
      },
    },
  });
  const menu = drawnMenu({ menus: { setApplicationMenu: rows => drawn.push(rows) }, options });
  menu.render();
  // Nothing has changed since the first render, so this one draws nothing. The next one finds the
  // workspace open and draws the second time; the setting is read twice over the three renders.
  menu.render();
  open = true;
  menu.render();
  expect([drawn.length, reads]).toEqual([2, 2]);
  // Draws although nothing has changed, and without reading the setting again.
  menu.redraw();
  expect([drawn.length, reads]).toEqual([3, 2]);
});
