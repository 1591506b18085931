import type { Page } from '../../../platform/pages.ts';
import type { PermissionRequest } from '../../../platform/sessions.ts';
import { UI, type UiKey } from '../../../shared/texts/window-texts.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { onDocumentEnd } from '../../utils/document-end.ts';
import type { AccessKind, MediaAccess } from './media-access.ts';

/**
 * Whether the computer itself lets a page from outside have what the program would grant it. The page
 * can't tell a refusal of the computer from any other, so the person is told.
 */
export type SystemConsent = (request: PermissionRequest) => Promise<boolean>;

const REFUSALS = {
  microphone: 'microphoneRefused',
  camera: 'cameraRefused',
  screen: 'screenRefused',
} as const satisfies Record<AccessKind, UiKey>;
const OPEN_SETTINGS = 0;
const CLOSE = 1;

export function createSystemConsent({
  desktop: { dialogs, language, windows },
  access,
}: {
  readonly desktop: Pick<PageDesktop, 'dialogs' | 'language' | 'windows'>;
  readonly access: MediaAccess;
}): SystemConsent {
  /** A page may ask without an end: once is enough for each document. */
  const told = new WeakSet<Page>();

  async function tell(page: Page, kind: AccessKind) {
    const window = windows.ofPage(page);
    if (window === null || told.has(page)) return;
    told.add(page);
    const stop = onDocumentEnd(page, () => {
      told.delete(page);
      stop();
    });
    const spoken = language();
    const { response } = await dialogs.showMessageBox(
      {
        type: 'info',
        message: UI[REFUSALS[kind]][spoken],
        buttons: [UI.openComputerSettings[spoken], UI.closeOver[spoken]],
        defaultId: OPEN_SETTINGS,
        cancelId: CLOSE,
      },
      window,
    );
    if (response === OPEN_SETTINGS) await access.openSettings(kind);
  }

  async function lets(kind: AccessKind): Promise<boolean> {
    return kind === 'screen' ? (await access.status(kind)) !== 'denied' : access.request(kind);
  }

  return async request => {
    for (const kind of kindsOf(request)) {
      if (await lets(kind)) continue;
      tell(request.page, kind).catch(() => {});
      return false;
    }
    return true;
  };
}

function kindsOf({ permission, mediaTypes }: PermissionRequest): readonly AccessKind[] {
  if (permission === 'display-capture') return ['screen'];
  return mediaTypes.map(type => (type === 'audio' ? 'microphone' : 'camera'));
}
