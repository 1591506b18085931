/*
 * Builds the guard that decides what becomes of addresses leaving the workspace's windows,
 * together with the launcher for office programs. The launcher is wrapped by the page gate once,
 * and the guard and the caller both receive the wrapped one. Mail and phone addresses take a
 * separate path, with a question to the person first.
 */
import { createNavigationGuard } from '../../main-window/navigation/navigation-guard.ts';
import type { ExternalAddressQuestion } from '../../outside-links/external-address-question.ts';
import { createOfficeLauncher } from '../../outside-links/office-launcher.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { gatedOfficeLaunchers } from '../../page-gate/doors/program-launches.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import { createSignInWindows } from '../../sign-in-window/sign-in-window.ts';
import type { EditorProtection } from '../../work-guard/editor-protection.ts';

interface Others {
  readonly desktop: PageDesktop;
  readonly gate: PageGate;
  readonly editorProtection: EditorProtection;
  readonly externalAddress: ExternalAddressQuestion;
}

/** What takes every address that leads out of the workspace's windows. */
export function composeNavigation({ desktop, gate, editorProtection, externalAddress }: Others) {
  const launcher = createOfficeLauncher({ desktop });
  const officeLauncher = gatedOfficeLaunchers({ launcher, gate });
  const guardNavigation = createNavigationGuard({
    sessions: desktop.sessions,
    officeLauncher,
    signInWindows: createSignInWindows({ desktop }),
    editorProtection,
    async openMailOrPhone(page, address) {
      // Any answer but 'open' ends here, before the desktop is touched.
      if ((await externalAddress.ask(page, address)) !== 'open') return;
      // The person sees that no program has opened.
      await desktop.outside.openAddress(address).catch(() => {});
    },
  });
  // The launcher is returned as well because the browser views need the same gated one.
  return { officeLauncher, guardNavigation };
}
