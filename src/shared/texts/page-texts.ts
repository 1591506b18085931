/*
 * Merges the word lists of the page's rooms, the shared menu and the refused devices into one flat
 * record. Spreads run in order, so a key found in two lists silently takes the later one's words.
 * The freeze is shallow: it fixes the keys, not the entries' insides.
 */
import { BOTH_MENUS_TEXTS } from './both-menus.ts';
import { BROWSER_TEXTS } from './page/browser.ts';
import { CONNECTIONS_TEXTS } from './page/connections.ts';
import { DESK_TEXTS } from './page/desk.ts';
import { FILES_TEXTS } from './page/files.ts';
import { GENERAL_TEXTS } from './page/general.ts';
import { NOTES_TEXTS } from './page/notes.ts';
import { PAPER_TEXTS } from './page/paper.ts';
import { RADIO_TEXTS } from './page/radio.ts';
import { RECORDINGS_TEXTS } from './page/recordings.ts';
import { WORKSPACE_TEXTS } from './page/workspace.ts';
import { REFUSED_DEVICES_TEXTS } from './refused-devices.ts';

/** All words of the workspace's page. */
export const PAGE_TEXTS = Object.freeze({
  ...GENERAL_TEXTS,
  ...NOTES_TEXTS,
  ...DESK_TEXTS,
  ...WORKSPACE_TEXTS,
  ...BROWSER_TEXTS,
  ...FILES_TEXTS,
  ...RECORDINGS_TEXTS,
  ...RADIO_TEXTS,
  ...CONNECTIONS_TEXTS,
  ...PAPER_TEXTS,
  ...BOTH_MENUS_TEXTS,
  ...REFUSED_DEVICES_TEXTS,
});

/**
 * Follows the merged lists by itself: renaming a key there makes typed uses of the old name fail
 * to compile.
 */
export type PageText = keyof typeof PAGE_TEXTS;
