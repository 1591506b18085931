/*
 * Builds the page's navigation members, its shell members and the managed browser nested in them,
 * largely by binding channels to the main side's request, send and event. Arguments cross by
 * position and mostly unchanged, so their order must match the main side's. Downloads meant for
 * the workspace take a longer way: joinedDownloads gathers their slices and lets the page hear of
 * a file once it is whole.
 */
import type {
  BrowserAnswer,
  ManagedBrowserBridge,
} from '../../shared/contracts/page-bridge/managed-browser.ts';
import type {
  NavigationBridge,
  ShellBridge,
} from '../../shared/contracts/page-bridge/shell-families.ts';
import { REFUSED_CHANNELS, SILENT_CHANNELS } from '../../shared/contracts/refused-channels.ts';
import {
  NAVIGATE_CHANNEL,
  SHORTCUTS_CHANNEL,
} from '../../shared/contracts/shell-service-channels.ts';
import {
  DOWNLOAD_CHANNELS,
  MAIN_WINDOW_EVENTS,
  MANAGED_BROWSER_CHANNELS,
  TOGGLE_FULLSCREEN_CHANNEL,
} from '../../shared/contracts/workspace-page-channels.ts';
import type { MainSide } from '../main-side.ts';
import { joinedDownloads } from './joined-downloads.ts';

/**
 * The subscriptions are made once, as the bridge is built, while the shortcuts are asked for anew
 * at each call.
 */
export function createNavigationBridge({ request, event }: MainSide): NavigationBridge {
  return {
    onNavigate: event(NAVIGATE_CHANNEL),
    onDeepLinkOpenFile: event(SILENT_CHANNELS.deepLinkOpenFile),
    onShortcut: event(MAIN_WINDOW_EVENTS.shortcut),
    getGlobalShortcuts: () => request(SHORTCUTS_CHANNEL),
    onOverlayWindowAction: event(MAIN_WINDOW_EVENTS.overlayWindowAction),
  };
}

/**
 * Building this has an effect: joinedDownloads starts listening for slices at once, so those that
 * cross before the page subscribes are gathered too. A second call would set up a second set of
 * listeners and buffers.
 */
export function createShellBridge(main: MainSide): ShellBridge {
  const { request, send, event } = main;
  return {
    onOpenContent: event(MAIN_WINDOW_EVENTS.openContent),
    onAdminExitPrompt: event(SILENT_CHANNELS.adminExitPrompt),
    onBrowserOpenTab: event(SILENT_CHANNELS.browserOpenTab),
    managedBrowser: managedBrowser(main),
    onDownloadProgress: event(MAIN_WINDOW_EVENTS.downloadProgress),
    onDownloadComplete: event(MAIN_WINDOW_EVENTS.downloadComplete),
    onDownloadForInternalSave: joinedDownloads(main),
    cancelDownload: id => send(DOWNLOAD_CHANNELS.cancel, id),
    // Only undefined is changed, to null, so the page has one empty value to test for; an empty
    // string passes as it is, and a rejection still reaches the page.
    goOnWithDownload: async id =>
      (await request<string | null>(DOWNLOAD_CHANNELS.goOn, id)) ?? null,
    onFullScreenChange: event(MAIN_WINDOW_EVENTS.fullscreenChanged),
    toggleFullscreen: () => send(TOGGLE_FULLSCREEN_CHANNEL),
    adminQuit: pin => request(REFUSED_CHANNELS.adminQuit, pin),
    // Work counts as resolved only on true itself: no options, or a workResolved of 1, sends
    // false.
    logoutQuit: options =>
      send(REFUSED_CHANNELS.logoutQuit, { workResolved: options?.workResolved === true }),
    clearUserArtifacts: reason => request(REFUSED_CHANNELS.clearUserArtifacts, reason),
    getDeviceOwner: () => request(REFUSED_CHANNELS.getDeviceOwner),
    setDeviceOwner: owner => request(REFUSED_CHANNELS.setDeviceOwner, owner),
    hasUnattributedUserPartitions: () => request(REFUSED_CHANNELS.hasUnattributedUserPartitions),
    enrollPin: pin => request(REFUSED_CHANNELS.enrollPin, pin),
    hasPinEnrolled: () => request(REFUSED_CHANNELS.hasPinEnrolled),
    verifyPin: pin => request(REFUSED_CHANNELS.verifyPin, pin),
    getShellConfig: () => request(REFUSED_CHANNELS.getShellConfig),
    setShellConfig: (key, value) => send(REFUSED_CHANNELS.setShellConfig, key, value),
  };
}

function managedBrowser({ request, event }: MainSide): ManagedBrowserBridge {
  // One function serves both spellings below, so they cannot drift apart. Without a url, undefined
  // goes out in its place.
  const download = (id: string, url?: string) =>
    request<BrowserAnswer>(MANAGED_BROWSER_CHANNELS.downloadUrl, id, url);
  return {
    editorProtocol: 'managed-word-editor-v1',
    audioStateProtocol: 'managed-browser-audio-v1',
    // Every request from here on names the id it concerns as its first argument, except create,
    // park, unpark and setModalOcclusion.
    create: options => request(MANAGED_BROWSER_CHANNELS.create, options),
    destroy: id => request(MANAGED_BROWSER_CHANNELS.destroy, id),
    requestClose: id => request(MANAGED_BROWSER_CHANNELS.requestClose, id),
    askToLeave: (id, options) => request(MANAGED_BROWSER_CHANNELS.askToLeave, id, options),
    // Several ids cross in one message, so the main side gets the whole group at once and not one
    // after another.
    park: ids => request(MANAGED_BROWSER_CHANNELS.park, ids),
    unpark: ids => request(MANAGED_BROWSER_CHANNELS.unpark, ids),
    setBounds: (id, bounds) => request(MANAGED_BROWSER_CHANNELS.setBounds, id, bounds),
    setVisible: (id, visible) => request(MANAGED_BROWSER_CHANNELS.setVisible, id, visible),
    setModalOcclusion: occluded => request(MANAGED_BROWSER_CHANNELS.setModalOcclusion, occluded),
    navigate: (id, url) => request(MANAGED_BROWSER_CHANNELS.navigate, id, url),
    back: id => request(MANAGED_BROWSER_CHANNELS.back, id),
    forward: id => request(MANAGED_BROWSER_CHANNELS.forward, id),
    // Options a page leaves out cross as undefined here and in the members below; no defaults are
    // filled in on this side.
    reload: (id, options) => request(MANAGED_BROWSER_CHANNELS.reload, id, options),
    stop: id => request(MANAGED_BROWSER_CHANNELS.stop, id),
    setZoom: (id, factor) => request(MANAGED_BROWSER_CHANNELS.setZoom, id, factor),
    focus: id => request(MANAGED_BROWSER_CHANNELS.focus, id),
    picture: id => request(MANAGED_BROWSER_CHANNELS.picture, id),
    downloadURL: download,
    downloadUrl: download,
    print: (id, options) => request(MANAGED_BROWSER_CHANNELS.print, id, options),
    printToPDF: (id, options) => request(MANAGED_BROWSER_CHANNELS.printToPdf, id, options),
    findInPage: (id, text, options) =>
      request(MANAGED_BROWSER_CHANNELS.findInPage, id, text, options),
    stopFindInPage: (id, options) => request(MANAGED_BROWSER_CHANNELS.stopFindInPage, id, options),
    clearSiteData: (id, options) => request(MANAGED_BROWSER_CHANNELS.clearSiteData, id, options),
    onEvent: event(MANAGED_BROWSER_CHANNELS.event),
  };
}
