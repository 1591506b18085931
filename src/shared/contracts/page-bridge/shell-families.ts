import type {
  DownloadComplete,
  DownloadForInternalSave,
  DownloadProgress,
  DownloadSlice,
} from '../page-downloads.ts';
import { managedBrowser } from './managed-browser.ts';
import { anybody, hears, workspace } from './page-call.ts';

export const navigation = {
  /** A path of the workspace, to which the page should go. */
  onNavigate: hears<string>('navigate'),
  onDeepLinkOpenFile: hears<string>('deeplink:open-file'),
  onShortcut: hears<string>('shortcut'),
  getGlobalShortcuts: workspace
    .asks<() => GlobalShortcuts | null>('shortcuts:get-global')
    .othersGet(null),
  onOverlayWindowAction: hears<OverlayWindowAction>('os:overlay-window-action'),
};

interface GlobalShortcuts {
  readonly platform: string;
  readonly shortcuts: readonly GlobalShortcut[];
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

export const shell = {
  /** An address that the page is to show in one of its own panels. */
  onOpenContent: hears<OpenContent>('os:open-content'),
  onAdminExitPrompt: hears('os:admin-exit-prompt'),
  onBrowserOpenTab: hears<string>('browser:open-tab'),
  managedBrowser,
  onDownloadProgress: hears<DownloadProgress>('os:download-progress'),
  onDownloadComplete: hears<DownloadComplete>('os:download-complete'),
  /** A file that the page is to keep in the workspace. */
  onDownloadForInternalSave: hears<DownloadForInternalSave>(
    'os:download-for-internal-save',
    'shaped',
  ),
  /** Also one that broke off: nothing of it is left. */
  cancelDownload: workspace.sends<[id: string]>('os:download-cancel', 1),
  /** Goes on with one that broke off; answers its new id, or null when nothing is left of it. */
  goOnWithDownload: workspace
    .asks<(id: string) => string | null>('os:download-go-on', 'shaped')
    .othersGet(null),
  onFullScreenChange: hears<boolean>('window:fullscreen-changed'),
  toggleFullscreen: workspace.sends('shell:toggle-fullscreen'),

  /** The rest belongs to editions with an administrator: this one refuses it. */
  adminQuit: anybody.asks<(pin: string) => Refused>('shell:admin-quit', 1),
  logoutQuit: anybody.sends<[options?: { readonly workResolved?: boolean }]>(
    'shell:logout-quit',
    'shaped',
  ),
  clearUserArtifacts: anybody.asks<(reason: string) => Refused>('shell:clear-user-artifacts', 1),
  getDeviceOwner: anybody.asks<() => null>('shell:get-device-owner'),
  setDeviceOwner: anybody.asks<(owner: unknown) => Refused>('shell:set-device-owner', 1),
  hasUnattributedUserPartitions: anybody.asks<() => false>(
    'shell:has-unattributed-user-partitions',
  ),
  enrollPin: anybody.asks<(pin: string) => Refused>('shell:enroll-pin', 1),
  hasPinEnrolled: anybody.asks<() => false>('shell:has-pin'),
  verifyPin: anybody.asks<(pin: string) => Refused>('shell:verify-pin', 1),
  getShellConfig: anybody.asks<() => Readonly<Record<string, never>>>('shell:get-config'),
  setShellConfig: anybody.sends<[key: string, value: unknown]>('shell:set-config', 2),
};

/** Heard by the bridge alone, which joins them. */
export const downloadSlices = hears<DownloadSlice>('os:download-slice');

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

export const workGuard = {
  /** Asked before this page may close; only `true`, or a promise of it, lets it go. */
  onWorkGuardCheck: hears<WorkGuardMode>('work-guard:check', 'shaped'),
  /** The page has changed since it let itself be closed. */
  notifyWorkDirtied: anybody.sends('work-guard:dirtied', 'shaped'),
  /** The quit or sign-out for which the page was asked is off. */
  onWorkGuardCancelled: hears('work-guard:cancelled', 'shaped'),
  /** Whether the pages in further windows may go. */
  confirmDetachedWork: workspace
    .asks<(mode?: WorkGuardMode) => boolean>('shell:confirm-detached-work', 'shaped')
    .othersGet(false),
};

/** How the bridge answers a check, by its number. */
export const workGuardAnswers = {
  heard: anybody.sends<[id: string]>('work-guard:ack', 1),
  settled: anybody.sends<[id: string, proceeds: boolean]>('work-guard:result', 2),
};
