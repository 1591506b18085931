import type { Page } from '../../platform/pages.ts';
import { type Clock, settledStep } from '../../shared/timers.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';

/** So long a log-out that was announced may take to come; it may also be called off. */
const OS_SESSION_END_GRACE_MS = 30_000;

/** Windows ends its programs by itself. */
export function installOsSessionEndHandler(
  { application, presence, pages }: Pick<PageDesktop, 'application' | 'presence' | 'pages'>,
  clock: Clock,
) {
  /** Whoever asks the person anything then would hold up the whole computer. */
  let isEnding = false;
  const calledOff = () => {
    isEnding = false;
  };
  const grace = settledStep(clock, OS_SESSION_END_GRACE_MS, calledOff);

  function letUnload(page: Page) {
    page.on('unload-refused', event => {
      if (isEnding) event.preventDefault();
    });
  }

  if (application.platform !== 'win32') {
    presence.on('shutdown', () => {
      isEnding = true;
      grace.later();
      console.info(
        '[session-end] OS logout/restart/shutdown announced — the next quit is not gated',
      );
    });
    presence.on('resume', calledOff);
    presence.on('unlock-screen', calledOff);
    pages.all().forEach(letUnload);
    pages.on('created', letUnload);
  }
  return Object.freeze({ isOsSessionEnding: () => isEnding });
}
