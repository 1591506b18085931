/*
 * Prints the page of a view for its host.
 */
import type { Fields } from '../../../shared/strict-read.ts';
import { printPage } from '../../files/paper/print-page.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import type { ViewRecord } from '../view-record.ts';
import { sanitizePrintOptions } from './print-options.ts';

export type PrintView = ReturnType<typeof printView>;

/**
 * Takes the desktop once and gives back the function that prints. Raw options may be passed, since
 * they are sanitized here.
 */
export const printView =
  (desktop: Pick<PageDesktop, 'dialogs' | 'language'>) =>
  ({ host, view: { page } }: ViewRecord, asked: Fields): Promise<void> =>
    printPage(desktop, page, host, sanitizePrintOptions(asked));
