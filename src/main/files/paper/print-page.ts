import type { Page } from '../../../platform/pages.ts';
import { PrintError, type PrintOptions } from '../../../platform/paper.ts';
import type { Window } from '../../../platform/windows.ts';
import { UI } from '../../../shared/texts/window-texts.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';

/**
 * Every page comes to paper by this one way: where nothing comes of it, the person hears that above the
 * page's window. Rejects then, and when they cancel.
 */
export async function printPage(
  desktop: Pick<PageDesktop, 'dialogs' | 'language'>,
  page: Page,
  window: Window | null,
  how: PrintOptions,
): Promise<void> {
  try {
    await page.print(how);
  } catch (error) {
    if (error instanceof PrintError && error.code !== 'cancelled') tellFailure(desktop, window);
    throw error;
  }
}

function tellFailure(
  { dialogs, language }: Pick<PageDesktop, 'dialogs' | 'language'>,
  window: Window | null,
) {
  const spoken = language();
  const told = dialogs.showMessageBox(
    {
      type: 'error',
      message: UI.notPrinted[spoken],
      detail: UI.notPrintedHelp[spoken],
      buttons: [UI.ok[spoken]],
      cancelId: 0,
    },
    window ?? undefined,
  );
  told.catch(() => {});
}
