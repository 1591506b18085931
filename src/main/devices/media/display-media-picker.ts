import { randomUUID } from 'node:crypto';
import type { Page } from '../../../platform/pages.ts';
import type {
  ScreenRequest,
  ShareableScreen,
  SharedScreen,
} from '../../../platform/screen-sharing.ts';
import {
  DISPLAY_MEDIA_PICKER_MAX_SOURCE_NAME_LENGTH,
  DISPLAY_MEDIA_PICKER_MAX_SOURCES,
  type DisplayMediaPickerRequest,
} from '../../../shared/contracts/display-media-picker.ts';
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { displayMediaPicker } from '../../../shared/contracts/page-bridge/window-families.ts';
import { safely } from '../../../shared/guarded.ts';
import { isBoolean, readRecord } from '../../../shared/strict-read.ts';
import type { ManagedViews } from '../../browser-views/managed-views.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { onDocumentEnd } from '../../utils/document-end.ts';
import { showAndFocus } from '../../utils/show-and-focus.ts';
import { tellPage } from '../../utils/tell-page.ts';
import { parseUrl } from '../../web-safety/addresses.ts';
import { MEETING_PARTITION } from '../../web-safety/browser-partitions.ts';
import { matchesDomainList } from '../../web-safety/domain-list.ts';
import { SCREEN_SHARING_DOMAINS } from '../../web-safety/service-hosts.ts';
import { supportsSystemAudioLoopback } from './media-permissions.ts';

const DISPLAY_MEDIA_PICKER_TIMEOUT_MS = 60_000;
const THUMBNAIL = { width: 320, height: 180 };

interface DisplayMediaPickerPorts {
  readonly views: Pick<ManagedViews, 'setManagedBrowserViewsOccluded'>;
}

/** What a page waits for; there is one at most. */
interface Pending {
  readonly id: string;
  readonly request: ScreenRequest;
  readonly answer: (shared: SharedScreen | null) => void;
  /** What the person was shown. */
  screens: readonly ShareableScreen[];
  /** Takes back all that was done for it. */
  readonly undo: (() => void)[];
}

/**
 * The person chooses in the workspace's page what another page, or that one itself, may see of the
 * screen. No page of any session is given it otherwise.
 */
export function registerDisplayMediaPicker(
  ground: PageModuleGround,
  { views }: DisplayMediaPickerPorts,
): PageModule {
  const { desktop, pageSession, workspacePage, clock } = ground;
  const { application, channels, sessions } = desktop;
  const supportsSystemAudio = supportsSystemAudioLoopback(application);
  let pending: Pending | null = null;
  let isDisposed = false;

  function purposeOf(request: ScreenRequest): DisplayMediaPickerRequest['purpose'] | null {
    if (isManagedDisplayMediaRequestAllowed(request)) return 'screen_share';
    const isOwn = request.page === workspacePage.getMainWindow()?.page;
    return isOwn && isTrustedShellDisplayMediaRequestAllowed(request, LOCAL_ORIGIN)
      ? 'teams_audio_capture'
      : null;
  }

  async function choose(request: ScreenRequest): Promise<SharedScreen | null> {
    if (isDisposed || !request.userGesture || !isRequestCurrent(request)) return null;
    cancelPending();
    const purpose = purposeOf(request);
    if (purpose === null) return null;
    return new Promise(answer => {
      const id = `display-media-${randomUUID()}`;
      const asked: Pending = { id, request, answer, screens: [], undo: [] };
      const end = () => settle(asked, null);
      pending = asked;
      asked.undo.push(clock.after(DISPLAY_MEDIA_PICKER_TIMEOUT_MS, end));
      asked.undo.push(onDocumentEnd(request.page, end));
      present(asked, purpose).catch(end);
    });
  }

  async function present(asked: Pending, purpose: DisplayMediaPickerRequest['purpose']) {
    const all = await asked.request.screens(THUMBNAIL);
    const screens = all.slice(0, DISPLAY_MEDIA_PICKER_MAX_SOURCES);
    if (pending !== asked) return;
    const window = workspacePage.isMainWindowReady() ? workspacePage.getMainWindow() : null;
    if (window === null || screens.length === 0 || !isRequestCurrent(asked.request)) {
      settle(asked, null);
      return;
    }
    asked.screens = screens;
    makeWay(asked, window.page);
    const { wantsSound } = asked.request;
    tellPage(window.page, displayMediaPicker.onRequest, {
      requestId: asked.id,
      sources: screens.map(({ id, label, picture }) => ({
        id,
        name: label.slice(0, DISPLAY_MEDIA_PICKER_MAX_SOURCE_NAME_LENGTH),
        thumbnailDataUrl: picture && `data:image/png;base64,${picture}`,
      })),
      audioRequested: wantsSound,
      systemAudioAvailable: wantsSound && supportsSystemAudio,
      purpose,
    });
    // The meeting may stand in a window of its own.
    showAndFocus(window);
  }

  /** The pages from outside would lie above the picker, and it goes with the page that shows it. */
  function makeWay(asked: Pending, host: Page) {
    asked.undo.push(
      onDocumentEnd(host, () => settle(asked, null)),
      () => tellPage(host, displayMediaPicker.onClosed, asked.id),
      () => views.setManagedBrowserViewsOccluded(false),
    );
    views.setManagedBrowserViewsOccluded(true);
  }

  /** Whatever ends it first wins. */
  function settle(asked: Pending, shared: SharedScreen | null) {
    if (pending !== asked) return;
    pending = null;
    for (const undo of asked.undo) safely(undo, undefined);
    asked.answer(shared);
  }

  function cancelPending() {
    if (pending !== null) settle(pending, null);
  }

  /** What is said in a wrong form of the request that waits ends it. */
  function resolve(requestId: unknown, screenId: unknown, given: unknown = {}): boolean {
    const asked = pending;
    if (asked === null || requestId !== asked.id) return false;
    const options = readRecord(given, {}, { includeSystemAudio: isBoolean });
    const screen = asked.screens.find(({ id }) => id === screenId) ?? null;
    const isInForm = options !== null && (screen !== null || screenId === null);
    if (!isInForm || !isRequestCurrent(asked.request)) {
      settle(asked, null);
      return false;
    }
    const wantsSound = options.includeSystemAudio === true && asked.request.wantsSound;
    settle(asked, screen && { screen, sound: wantsSound && supportsSystemAudio });
    return true;
  }

  channels.answer(displayMediaPicker.resolve, (_, requestId, screenId, options) => ({
    accepted: !isDisposed && resolve(requestId, screenId, options),
  }));
  pageSession.setScreenChooser(choose);
  // Most runs need none: it is made for the first of its pages.
  sessions.on('created', session => {
    if (session.partition === MEETING_PARTITION) session.setScreenChooser(choose);
  });

  return Object.freeze<PageModule>({
    name: 'screen sharing',
    refuseWaiting: cancelPending,
    dispose() {
      isDisposed = true;
      cancelPending();
    },
  });
}

type Asked = Pick<ScreenRequest, 'requestingUrl' | 'userGesture'>;

/** A meeting from outside, which the person has just asked to share the screen. */
function isManagedDisplayMediaRequestAllowed({ requestingUrl, userGesture }: Asked): boolean {
  const asking = parseUrl(requestingUrl);
  return (
    userGesture &&
    asking?.protocol === 'https:' &&
    matchesDomainList(asking.hostname, SCREEN_SHARING_DOMAINS)
  );
}

/** The program's own page, of this origin. */
function isTrustedShellDisplayMediaRequestAllowed(
  { requestingUrl, userGesture }: Asked,
  ownOrigin: string,
): boolean {
  return userGesture && parseUrl(requestingUrl)?.origin === ownOrigin;
}

/**
 * Whether who asked still stands there. The engine names no frame: only one of the page's own
 * origin can be told from a foreign one.
 */
function isRequestCurrent({ page, requestingUrl }: ScreenRequest): boolean {
  const asking = parseUrl(requestingUrl)?.origin;
  return (
    !page.isDestroyed() &&
    !page.isCrashed() &&
    asking !== undefined &&
    asking !== 'null' &&
    asking === parseUrl(page.url())?.origin
  );
}
