import type { Page } from '../../platform/pages.ts';
import type { PermissionHandler, Session } from '../../platform/sessions.ts';
import { type Log, safely } from '../../shared/guarded.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import { onDocumentEnd } from '../utils/document-end.ts';

const CAPTURE_PERMISSIONS: readonly string[] = ['media', 'display-capture'];
const LOCAL_CAPTURE_REFUSED = 'LOCAL_CAPTURE_WHILE_COVERED_OR_LOCKED';

/** Keeps cameras, microphones and the screen from pages while nobody may see or hear the workspace. */
export function createCoverMedia({
  gate,
  log,
}: {
  readonly gate: Pick<PageGate, 'pageProgramLaunchRefused'>;
  readonly log: Log;
}) {
  const gated = new WeakSet<Session>();
  const calls = new WeakSet<Page>();
  const watched = new WeakSet<Page>();

  function refuses(permission: string): boolean {
    if (!CAPTURE_PERMISSIONS.includes(permission) || !gate.pageProgramLaunchRefused()) return false;
    log(`local-shell capture request refused: ${LOCAL_CAPTURE_REFUSED}`);
    return true;
  }

  const keepingGate =
    (handler: PermissionHandler): PermissionHandler =>
    async request => {
      const { page, permission, mediaTypes } = request;
      if (refuses(permission)) return false;
      const granted = (await handler(request)) === true;
      // The handler may have asked the person, and a lock came meanwhile.
      if (!granted || refuses(permission)) return false;
      if (permission === 'media' && mediaTypes.includes('audio')) callBegan(page);
      return true;
    };

  function callBegan(page: Page) {
    calls.add(page);
    if (watched.has(page)) return;
    watched.add(page);
    onDocumentEnd(page, () => calls.delete(page));
  }

  return Object.freeze({
    /** Holds for the whole run, whatever handler the session gets later. */
    gateSession(session: Session) {
      if (gated.has(session)) return;
      gated.add(session);
      session.wrapPermissionHandler(keepingGate);
    },
    /** The page was given the microphone and still shows the same document. */
    inCall: (page: Page) => calls.has(page) && safely(() => !page.isDestroyed(), false),
  });
}
