/*
 * Merges the separate word tables into one flat, frozen table, so a text is looked up by its key
 * alone, whichever table it came from. Keys must therefore differ between tables: where two share
 * one, the table spread later silently wins.
 */
import { BOTH_MENUS_TEXTS } from '../../../src/shared/texts/both-menus.ts';
import { BROWSER_TEXTS } from './texts/browser.ts';
import { CONNECTIONS_TEXTS } from './texts/connections.ts';
import { DESK_TEXTS } from './texts/desk.ts';
import { FILES_TEXTS } from './texts/files.ts';
import { GENERAL_TEXTS } from './texts/general.ts';
import { NOTES_TEXTS } from './texts/notes.ts';
import { PAPER_TEXTS } from './texts/paper.ts';
import { RADIO_TEXTS } from './texts/radio.ts';
import { RECORDINGS_TEXTS } from './texts/recordings.ts';
import { WORKSPACE_TEXTS } from './texts/workspace.ts';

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
});

/**
 * Derived from the merged table, so the names follow the tables' own keys and no second list has
 * to be kept in step.
 */
export type PageText = keyof typeof PAGE_TEXTS;
