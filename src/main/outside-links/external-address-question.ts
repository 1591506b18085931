/*
 * Decides whether a mail or phone address from a page may be opened, by asking the person in a
 * dialog on that page's window. The address is sorted by kind first, then the gate may refuse,
 * then an earlier "do not ask again" may let it pass, and only then does the dialog open. Opening
 * the address is left to the caller.
 */
import type { Page } from '../../platform/pages.ts';
import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import { reachedBy } from '../../shared/reached-by.ts';
import { UI } from '../../shared/texts/window-texts.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import { externalAddressKind } from './outside-address.ts';

/** `not-asked`: it is no plain mail or phone address, so not for this question to decide. */
export type ExternalAddressAnswer = 'open' | 'refuse' | 'not-asked';

/**
 * Both are positions in the dialog's list of buttons and must change together with its order.
 */
const OPEN = 0;
const CANCEL = 1;
const SHOWN_MAX = 200;
const QUESTIONS = {
  email: { message: UI.externalAskEmail, again: UI.externalAgainEmail },
  phone: { message: UI.externalAskPhone, again: UI.externalAgainPhone },
};

export type ExternalAddressQuestion = ReturnType<typeof createExternalAddressQuestion>;

/** Asks the person before a page hands an address to their mail or phone program. */
export function createExternalAddressQuestion({
  desktop: { windows, dialogs },
  gate,
  language,
}: {
  readonly desktop: Pick<PageDesktop, 'windows' | 'dialogs'>;
  readonly gate: Pick<PageGate, 'pageProgramLaunchRefused'>;
  readonly language: () => InterfaceLanguage;
}) {
  // Holds kinds, not addresses: a box ticked for one mail address lets every later one pass
  // unasked, while phone addresses still ask. It lasts as long as this question object.
  const neverAsked = new Set<keyof typeof QUESTIONS>();
  let isOpen = false;

  async function ask(sender: Page, address: unknown): Promise<ExternalAddressAnswer> {
    const kind = externalAddressKind(address);
    if (kind === null) return 'not-asked';
    if (gate.pageProgramLaunchRefused()) return 'refuse';
    if (neverAsked.has(kind)) return 'open';
    const window = windows.ofPage(sender);
    // One dialog at a time for all pages; a request that comes meanwhile is refused, not queued.
    if (window === null || isOpen) return 'refuse';
    const { message, again } = QUESTIONS[kind];
    const spoken = language();
    isOpen = true;
    try {
      const { response, checkboxChecked } = await dialogs.showMessageBox(
        {
          type: 'question',
          message: message[spoken],
          detail: shownAddress(String(address)),
          buttons: [UI.externalOpen[spoken], UI.cancel[spoken]],
          defaultId: CANCEL,
          cancelId: CANCEL,
          checkboxLabel: again[spoken],
        },
        window,
      );
      // The gate is read again because it may have changed while the dialog stood open. A ticked
      // box counts only together with the open button.
      if (response !== OPEN || gate.pageProgramLaunchRefused()) return 'refuse';
      if (checkboxChecked) neverAsked.add(kind);
      return 'open';
    } catch {
      return 'refuse';
    } finally {
      isOpen = false;
    }
  }

  return Object.freeze({ ask });
}

/** Of a very long one the beginning says enough. */
export function shownAddress(address: string): string {
  const characters = [...reachedBy(address)];
  // Of 201 characters 200 are shown with an ellipsis; exactly 200 stay whole.
  const shown = characters.slice(0, SHOWN_MAX).join('');
  return characters.length > SHOWN_MAX ? `${shown}…` : shown;
}
