import type { ManagedBrowserEvent } from '../managed-browser.ts';
import type { PageEvent } from './page-event.ts';
import type { Bounds } from './window-families.ts';

/**
 * Pages from outside, laid over a box of the page that asks for them. Each is known by an id of the
 * page's choosing. Nothing here rejects for a refusal: it is answered with `success` false.
 */
export interface ManagedBrowserBridge {
  /** A view may be a Word editor. */
  readonly editorProtocol: 'managed-word-editor-v1';
  /** Sound is told for every view. */
  readonly audioStateProtocol: 'managed-browser-audio-v1';
  create(options: ManagedBrowserOptions): Promise<BrowserAnswer<{ readonly adopted?: true }>>;
  destroy(id: string): Promise<BrowserAnswer<{ readonly parked?: true }>>;
  /** Of a Word editor, which may have work to keep first. */
  requestClose(id: string): Promise<{
    readonly success: boolean;
    readonly closed: boolean;
    readonly reason?: string;
  }>;
  /**
   * Whether nothing would be lost with the page, or the person lets it go: they are asked above the
   * view, which they should see. It stays as it was either way. `unattended`: nobody is asked.
   */
  askToLeave(
    id: string,
    options?: { readonly unattended?: boolean },
  ): Promise<BrowserAnswer<{ readonly leaves: boolean }>>;
  /** Lets another window take the views over. */
  park(ids: readonly string[]): Promise<BrowserAnswer>;
  unpark(ids: readonly string[]): Promise<{
    readonly success: boolean;
    readonly restored?: number;
    readonly error?: string;
  }>;
  setBounds(id: string, bounds: ManagedBrowserBounds): Promise<BrowserAnswer>;
  setVisible(id: string, visible: boolean): Promise<BrowserAnswer>;
  /** Hides the window's views while the page shows something above them; they go on running. */
  setModalOcclusion(occluded: boolean): Promise<BrowserAnswer>;
  navigate(id: string, url: string): Promise<BrowserAnswer>;
  back(id: string): Promise<BrowserAnswer>;
  forward(id: string): Promise<BrowserAnswer>;
  reload(id: string, options?: { readonly ignoreCache?: boolean }): Promise<BrowserAnswer>;
  stop(id: string): Promise<BrowserAnswer>;
  setZoom(id: string, factor: number): Promise<BrowserAnswer>;
  /** What the person types next is for the page inside. */
  focus(id: string): Promise<BrowserAnswer>;
  /** What it shows now, as a JPEG file. */
  picture(id: string): Promise<BrowserAnswer<{ readonly data: Uint8Array<ArrayBuffer> }>>;
  /** What the view shows, when no address is given. */
  downloadURL(id: string, url?: string): Promise<BrowserAnswer>;
  /** The same under its other spelling. */
  downloadUrl(id: string, url?: string): Promise<BrowserAnswer>;
  print(id: string, options?: unknown): Promise<BrowserAnswer>;
  printToPDF(id: string, options?: unknown): Promise<BrowserAnswer<{ readonly data: Uint8Array }>>;
  findInPage(
    id: string,
    text: string,
    options?: unknown,
  ): Promise<BrowserAnswer<{ readonly requestId: number }>>;
  stopFindInPage(
    id: string,
    options?: { readonly action?: 'clearSelection' | 'keepSelection' | 'activateSelection' },
  ): Promise<BrowserAnswer>;
  clearSiteData(
    id: string,
    options?: { readonly scope?: string; readonly includeCookies?: boolean },
  ): Promise<BrowserAnswer>;
  readonly onEvent: PageEvent<ManagedBrowserEvent>;
}

export type BrowserAnswer<Members extends object = object> =
  Readonly<{ success: true } & Members> | { readonly success: false; readonly error: string };

export interface ManagedBrowserOptions {
  readonly id: string;
  readonly url?: string;
  readonly partition?: string;
  readonly bounds?: ManagedBrowserBounds;
  readonly visible?: boolean;
  readonly zoomFactor?: number;
  readonly editorKind?: 'word';
}

/** In CSS pixels of the page; views of a higher `zIndex` lie above. */
export interface ManagedBrowserBounds extends Bounds {
  readonly zIndex?: number;
  readonly visible?: boolean;
}
