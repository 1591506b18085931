import type { ManagedBrowserEvent } from '../managed-browser.ts';
import { callsFrom, hears } from './page-call.ts';
import type { Bounds } from './window-families.ts';

/** Whoever has no views of its own. */
const { asks } = callsFrom('panels', { success: false, error: 'Untrusted sender' });
const downloadUrl = asks<(id: string, url?: string) => BrowserAnswer>(
  'managed-browser:download-url',
  2,
);

/**
 * Pages from outside, laid over a box of the page that asks for them. Each is known by an id of the
 * page's choosing. Nothing here rejects for a refusal: it is answered with `success` false.
 */
export const managedBrowser = {
  /** A view may be a Word editor. */
  editorProtocol: 'managed-word-editor-v1',
  /** Sound is told for every view. */
  audioStateProtocol: 'managed-browser-audio-v1',
  /** Nothing that stood there before may load by itself: it may have taken the windows away. */
  beginsAtRest: asks<() => BrowserAnswer<{ readonly atRest: boolean }>>(
    'managed-browser:begins-at-rest',
  ),
  create: asks<(options: ManagedBrowserOptions) => BrowserAnswer<{ readonly adopted?: true }>>(
    'managed-browser:create',
    1,
  ),
  destroy: asks<(id: string) => BrowserAnswer<{ readonly parked?: true }>>(
    'managed-browser:destroy',
    1,
  ),
  /** Of a Word editor, which may have work to keep first. */
  requestClose: asks<(id: string) => EditorClosed>('managed-browser:request-close', 1).othersGet({
    success: false,
    closed: false,
    reason: 'untrusted_sender',
  }),
  /**
   * Whether nothing would be lost with the page, or the person lets it go: they are asked above the
   * view, which they should see. It stays as it was either way. `unattended`: nobody is asked.
   */
  askToLeave: asks<
    (
      id: string,
      options?: { readonly unattended?: boolean },
    ) => BrowserAnswer<{ readonly leaves: boolean }>
  >('managed-browser:ask-to-leave', 2),
  /** Lets another window take the views over. */
  park: asks<(ids: readonly string[]) => BrowserAnswer>('managed-browser:park', 1),
  unpark: asks<(ids: readonly string[]) => Unparked>('managed-browser:unpark', 1),
  setBounds: asks<(id: string, bounds: ManagedBrowserBounds) => BrowserAnswer>(
    'managed-browser:set-bounds',
    2,
  ),
  setVisible: asks<(id: string, visible: boolean) => BrowserAnswer>(
    'managed-browser:set-visible',
    2,
  ),
  /** Hides the window's views while the page shows something above them; they go on running. */
  setModalOcclusion: asks<(occluded: boolean) => BrowserAnswer>(
    'managed-browser:set-modal-occlusion',
    1,
  ),
  navigate: asks<(id: string, url: string) => BrowserAnswer>('managed-browser:navigate', 2),
  back: asks<(id: string) => BrowserAnswer>('managed-browser:back', 1),
  forward: asks<(id: string) => BrowserAnswer>('managed-browser:forward', 1),
  reload: asks<(id: string, options?: { readonly ignoreCache?: boolean }) => BrowserAnswer>(
    'managed-browser:reload',
    2,
  ),
  stop: asks<(id: string) => BrowserAnswer>('managed-browser:stop', 1),
  setZoom: asks<(id: string, factor: number) => BrowserAnswer>('managed-browser:set-zoom', 2),
  /**
   * Gives the view the keyboard focus. If `isPressed` is true, the user's last click is repeated in
   * the view. If the user has clicked or pressed a key in the page around the view since
   * `lastInput`, the view doesn't get the focus, and `newerInput` is the time of that input.
   */
  focus: asks<
    (
      id: string,
      isPressed?: boolean,
      lastInput?: number,
    ) => BrowserAnswer<{ readonly newerInput?: number }>
  >('managed-browser:focus', 3),
  /** What it shows now, as a JPEG file. */
  picture: asks<(id: string) => BrowserAnswer<{ readonly data: Uint8Array<ArrayBuffer> }>>(
    'managed-browser:picture',
    1,
  ),
  /** What the view shows, when no address is given. */
  downloadURL: downloadUrl,
  /** The same under its other spelling. */
  downloadUrl,
  print: asks<(id: string, options?: unknown) => BrowserAnswer>('managed-browser:print', 2),
  printToPDF: asks<(id: string, options?: unknown) => BrowserAnswer<{ readonly data: Uint8Array }>>(
    'managed-browser:print-to-pdf',
    2,
  ),
  findInPage: asks<
    (id: string, text: string, options?: unknown) => BrowserAnswer<{ readonly requestId: number }>
  >('managed-browser:find-in-page', 3),
  stopFindInPage: asks<
    (
      id: string,
      options?: { readonly action?: 'clearSelection' | 'keepSelection' | 'activateSelection' },
    ) => BrowserAnswer
  >('managed-browser:stop-find-in-page', 2),
  clearSiteData: asks<
    (
      id: string,
      options?: { readonly scope?: string; readonly includeCookies?: boolean },
    ) => BrowserAnswer
  >('managed-browser:clear-site-data', 2),
  onEvent: hears<ManagedBrowserEvent>('managed-browser:event'),
} as const;

interface EditorClosed {
  readonly success: boolean;
  readonly closed: boolean;
  readonly reason?: string;
}

interface Unparked {
  readonly success: boolean;
  readonly restored?: number;
  readonly error?: string;
}

type BrowserAnswer<Members extends object = object> =
  Readonly<{ success: true } & Members> | { readonly success: false; readonly error: string };

export interface ManagedBrowserOptions {
  readonly id: string;
  readonly url?: string;
  readonly partition?: string;
  readonly bounds?: ManagedBrowserBounds;
  readonly visible?: boolean;
  readonly zoomFactor?: number;
  readonly editorKind?: 'word';
  /** Shows one of the user's files instead of a website. */
  readonly file?: FileToShow;
}

interface FileToShow {
  readonly id: string;
  readonly name: string;
  readonly size: number;
  /**
   * Position in seconds at which a video or sound is paused at first. If missing, it plays from the
   * start.
   */
  readonly from?: number | undefined;
  /** The colour that the view shows until its page is painted, as `#RRGGBB`. */
  readonly background: string;
}

/** In CSS pixels of the page; views of a higher `zIndex` lie above. */
export interface ManagedBrowserBounds extends Bounds {
  readonly zIndex?: number;
  readonly visible?: boolean;
}
