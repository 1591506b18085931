/*
 * Tests the context menu in two parts: first the rows built from a description of the click, with
 * no window involved, then the registered menu on real windows of the test desktop. In the second
 * part a click is fired at the host, the popup request shows which rows were offered, and choosing
 * one leads to a clipboard write.
 */
import { expect, it } from 'vitest';
import { registerContextMenu } from '../../../../src/main/devices/context-menu/context-menu.ts';
import {
  buildContextMenuTemplate,
  lookUpLabelSelection,
} from '../../../../src/main/devices/context-menu/context-menu-rows.ts';
import type { ContextMenuRequest } from '../../../../src/platform/pages.ts';
import type { Window } from '../../../../src/platform/windows.ts';
import { SHELL_WINDOW_PARTITION } from '../../../../src/shared/contracts/local-constants.ts';
import { settled } from '../../../support/manual-clock.ts';
import { pageGround } from '../../../support/page-ground.ts';

/**
 * The rows are compared by label alone, so the acts need do nothing.
 */
const acts = {
  correct() {},
  copyAddress() {},
  lookUp() {},
  speak() {},
  stopSpeaking() {},
};
/**
 * All edits are possible here, yet the first case expects no rows: edits count where the click is
 * in a field or on a selection.
 */
const NOTHING: ContextMenuRequest = {
  ...{ x: 0, y: 0, selectionText: '', isEditable: false, linkUrl: '', suggestions: [] },
  edits: ['cut', 'copy', 'paste', 'select-all'],
};
const FIELD = ['Cut', 'Copy', 'Paste', 'Select all'];

it.each<[at: Partial<ContextMenuRequest>, platform: NodeJS.Platform, rows: readonly string[]]>([
  [{}, 'linux', []],
  [{ selectionText: ' \n' }, 'darwin', []],
  [{ selectionText: 'word' }, 'linux', ['Copy']],
  [{ linkUrl: 'https://a.example/' }, 'linux', ['Copy Link Address']],
  [{ selectionText: 'a', linkUrl: 'b' }, 'win32', ['Copy', '-', 'Copy Link Address']],
  [{ isEditable: true }, 'linux', FIELD],
  [{ isEditable: true, edits: ['paste'] }, 'linux', ['Paste']],
  [{ isEditable: true, suggestions: ['the', 'tea'] }, 'linux', ['the', 'tea', '-', ...FIELD]],
  [{ selectionText: 'word' }, 'darwin', ['Look Up “word”', '-', 'Copy', '-', 'Speech']],
])('a click on %j on %s offers %j', (at, platform, rows) => {
  const built = buildContextMenuTemplate({ ...NOTHING, ...at }, { platform, language: 'en' }, acts);
  // A row without a label is a separator and is written as a dash.
  expect(built.map(row => ('label' in row ? row.label : '-'))).toEqual(rows);
});

// The limit is 24 characters, not UTF-16 units: 25 emoji become 24 and an ellipsis. In the last
// case the cut falls just after a space, which is dropped, so 23 letters remain. Direction marks
// go, and runs of white space become one space.
it.each([
  ['a\u200e\n b ', 'a b'],
  ['x'.repeat(24), 'x'.repeat(24)],
  ['😀'.repeat(25), `${'😀'.repeat(24)}…`],
  [`${'x'.repeat(23)} yz`, `${'x'.repeat(23)}…`],
])('looks up %j under the name %j', (selection, shown) => {
  expect(lookUpLabelSelection(selection)).toBe(shown);
});

it('opens on every page but the cards, and copies the address of a link', async () => {
  const { ground, main, desktop, host } = await pageGround();
  registerContextMenu(ground);
  // Created after the registration, so the menu must also reach windows that come later.
  const later = desktop.windows.create({ width: 300, height: 200 });
  // The session of the shell's partition is what marks this window as a card, and it gets no menu.
  const card = desktop.windows.create({
    ...{ width: 300, height: 200 },
    page: { session: desktop.sessions.fromPartition(SHELL_WINDOW_PARTITION) },
  });
  // No selection, field or edits, so the link alone can bring a row.
  const click = ({ page }: Window, link = '') =>
    host.fire('page.context-menu', {
      ...{ page: page.id, x: 1, y: 1, selection: '', editable: false, edits: [] },
      ...{ link, suggestions: [] },
    });
  for (const window of [main, later, card]) click(window, 'https://a.example/');
  const menus = host.asked('menu.popup');
  expect(menus.map(({ window }) => window)).toEqual([main.id, later.id]);
  const [row] = menus[0]?.items ?? [];
  if (row?.kind !== 'item') throw new Error('No row to choose.');
  host.fire('menu.chosen', { item: row.item });
  await settled();
  expect(host.asked('clipboard.write')).toEqual([
    { items: [{ type: 'text/plain', text: 'https://a.example/' }] },
  ]);

  // With no link there are no rows, and an empty menu is not opened: the count stays at 2.
  click(main);
  expect(host.asked('menu.popup')).toHaveLength(2);
});
