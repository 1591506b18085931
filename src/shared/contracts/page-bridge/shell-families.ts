import type {
  DownloadComplete,
  DownloadForInternalSave,
  DownloadProgress,
} from '../page-downloads.ts';
import type { ManagedBrowserBridge } from './managed-browser.ts';
import type { PageEvent } from './page-event.ts';

export interface NavigationBridge {
  /** A path of the workspace, to which the page should go. */
  readonly onNavigate: PageEvent<string>;
  readonly onDeepLinkOpenFile: PageEvent<string>;
  readonly onShortcut: PageEvent<string>;
  getGlobalShortcuts(): Promise<{
    readonly platform: string;
    readonly shortcuts: readonly GlobalShortcut[];
  } | null>;
  readonly onOverlayWindowAction: PageEvent<OverlayWindowAction>;
}

export interface GlobalShortcut {
  readonly action: string;
  readonly accelerator: string | null;
  /** False: the key belongs to the computer or to another program. */
  readonly registered: boolean;
}

/** What a key of the person's does to the windows that the page draws inside itself. */
export type OverlayWindowAction =
  | { readonly type: 'cycle'; readonly reverse: boolean }
  | { readonly type: 'snap'; readonly direction: string };

export interface ShellBridge {
  readonly onOpenContent: PageEvent<OpenContent>;
  readonly onAdminExitPrompt: PageEvent;
  readonly onBrowserOpenTab: PageEvent<string>;
  readonly managedBrowser: ManagedBrowserBridge;
  readonly onDownloadProgress: PageEvent<DownloadProgress>;
  readonly onDownloadComplete: PageEvent<DownloadComplete>;
  /** A file that the page is to keep in the workspace. */
  readonly onDownloadForInternalSave: PageEvent<DownloadForInternalSave>;
  /** Also one that broke off: nothing of it is left. */
  cancelDownload(id: string): void;
  /** Goes on with one that broke off; answers its new id, or null when nothing is left of it. */
  goOnWithDownload(id: string): Promise<string | null>;
  readonly onFullScreenChange: PageEvent<boolean>;
  toggleFullscreen(): void;

  /** The rest belongs to editions with an administrator: this one refuses it. */
  adminQuit(pin: string): Promise<Refused>;
  logoutQuit(options?: { readonly workResolved?: boolean }): void;
  clearUserArtifacts(reason: string): Promise<Refused>;
  getDeviceOwner(): Promise<null>;
  setDeviceOwner(owner: unknown): Promise<Refused>;
  hasUnattributedUserPartitions(): Promise<false>;
  enrollPin(pin: string): Promise<Refused>;
  hasPinEnrolled(): Promise<false>;
  verifyPin(pin: string): Promise<Refused>;
  getShellConfig(): Promise<Readonly<Record<string, never>>>;
  setShellConfig(key: string, value: unknown): void;
}

export interface OpenContent {
  readonly url: string;
  readonly container: 'panel' | 'auth-overlay' | 'document-viewer' | 'browser-panel';
  /** For addresses of Microsoft's. */
  readonly partition?: string;
}

interface Refused {
  readonly success: false;
  readonly error?: string;
}

/** Nobody asks in the unattended mode: the page keeps its work by itself. */
export type WorkGuardMode = 'interactive' | 'unattended';

export interface WorkGuardBridge {
  /** Asked before this page may close; only `true` lets it go. */
  onWorkGuardCheck(handler: (mode: WorkGuardMode) => unknown): () => void;
  /** The page has changed since it let itself be closed. */
  notifyWorkDirtied(): void;
  /** The quit or sign-out for which the page was asked is off. */
  onWorkGuardCancelled(handler: () => void): () => void;
  /** Whether the pages in further windows may go. */
  confirmDetachedWork(mode?: WorkGuardMode): Promise<boolean>;
}
