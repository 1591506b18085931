/*
 * Merges the separate text groups into one flat, frozen table, so a text is found by its key
 * without knowing its group. Keys must be unique across groups: in a clash the later spread
 * silently replaces the earlier text.
 */
import { BOTH_MENUS_TEXTS } from './both-menus.ts';
import { REFUSED_DEVICES_TEXTS } from './refused-devices.ts';
import { ACCOUNT_TEXTS } from './window/account.ts';
import { DOCUMENT_TEXTS } from './window/documents.ts';
import { FIRST_RUN_TEXTS } from './window/first-run.ts';
import { GENERAL_TEXTS } from './window/general.ts';
import { MENU_TEXTS } from './window/menus.ts';
import { OUTSIDE_PAGE_TEXTS } from './window/outside-pages.ts';
import { RECORDING_TEXTS } from './window/recordings.ts';
import { REMOVAL_TEXTS } from './window/removal.ts';
import { SECRET_TEXTS } from './window/secrets.ts';
import { START_TEXTS } from './window/start.ts';

/** The fixed words of everything that is shown outside the workspace's own pages. */
export const UI = Object.freeze({
  ...GENERAL_TEXTS,
  ...START_TEXTS,
  ...DOCUMENT_TEXTS,
  ...FIRST_RUN_TEXTS,
  ...SECRET_TEXTS,
  ...RECORDING_TEXTS,
  ...ACCOUNT_TEXTS,
  ...REMOVAL_TEXTS,
  ...MENU_TEXTS,
  ...BOTH_MENUS_TEXTS,
  ...REFUSED_DEVICES_TEXTS,
  ...OUTSIDE_PAGE_TEXTS,
});

/**
 * Follows the merged groups, so a key added to one of them is accepted here without further edits.
 */
export type UiKey = keyof typeof UI;
