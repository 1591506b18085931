/*
 * Builds the page's members for desktop services, from notifications and power to media access and
 * updates. Nothing is converted on the way: arguments go out as given and answers come back as the
 * main side gave them. What differs is the crossing: send where no answer is awaited, request
 * where the page gets a promise, event for a subscription. Each event call runs while the bridge
 * is built, so the page holds a finished subscription.
 */
import type {
  AppearanceBridge,
  AutoStartBridge,
  ClipboardBridge,
  DndBridge,
  MediaBridge,
  NotificationsBridge,
  PowerBridge,
  SpellcheckBridge,
  SystemBridge,
  UpdatesBridge,
} from '../../shared/contracts/page-bridge/service-families.ts';
import { SILENT_CHANNELS } from '../../shared/contracts/refused-channels.ts';
import {
  APPEARANCE_CHANNELS,
  AUTO_START_CHANNELS,
  BADGE_CHANNELS,
  CLIPBOARD_CHANNELS,
  DND_CHANNELS,
  MEDIA_CHANNELS,
  NOTIFICATION_CHANNELS,
  POWER_CHANNELS,
  SPELLCHECK_CHANNEL,
  SYSTEM_CHANNELS,
  UPDATE_CHANNELS,
} from '../../shared/contracts/shell-service-channels.ts';
import { eitherOf, type MainSide } from '../main-side.ts';

/**
 * The two badge members use channels of their own, and neither value is worked out from the other:
 * a page that wants both changed calls both.
 */
export function createNotificationsBridge({ send, event }: MainSide): NotificationsBridge {
  return {
    updateTrayBadge: counts => send(BADGE_CHANNELS.updateCounts, counts),
    showNotification: options => send(NOTIFICATION_CHANNELS.show, options),
    onNotificationAction: event(NOTIFICATION_CHANNELS.action),
    onNotificationReply: event(NOTIFICATION_CHANNELS.reply),
    onNotificationDismissed: event(NOTIFICATION_CHANNELS.dismissed),
    updateBadgeCount: count => send(BADGE_CHANNELS.update, count),
  };
}

/**
 * Battery news comes on two channels, joined by eitherOf into one subscription. Their order
 * carries the meaning: on battery first, on mains second, as bridgeOf puts a row's own channel
 * before its `no`.
 */
export function createSystemBridge({ request, event }: MainSide): SystemBridge {
  return {
    onSystemLock: event(SILENT_CHANNELS.systemLock),
    onSystemUnlock: event(SILENT_CHANNELS.systemUnlock),
    onSystemSuspend: event(SILENT_CHANNELS.systemSuspend),
    onSystemResume: event(SILENT_CHANNELS.systemResume),
    onNetworkStatusChange: event(SYSTEM_CHANNELS.networkStatus),
    onMemoryPressure: event(SYSTEM_CHANNELS.memoryPressure),
    onBatteryChange: eitherOf(event(POWER_CHANNELS.onBattery), event(POWER_CHANNELS.onMains)),
    getPowerState: () => request(SYSTEM_CHANNELS.powerState),
    getSystemIdleTime: () => request(SYSTEM_CHANNELS.idleTime),
  };
}

/**
 * Theme and accent each have a request for the present value and an event for changes. Nothing is
 * remembered here, so a page that follows one needs both.
 */
export function createAppearanceBridge({ request, event }: MainSide): AppearanceBridge {
  return {
    onThemeChange: event(APPEARANCE_CHANNELS.themeChanged),
    getSystemTheme: () => request(APPEARANCE_CHANNELS.readTheme),
    getAccent: () => request(APPEARANCE_CHANNELS.readAccent),
    onAccentChange: event(APPEARANCE_CHANNELS.accentChanged),
  };
}

export function createClipboardBridge({ send }: MainSide): ClipboardBridge {
  return {
    // The two values cross by position, so their order has to match what the main side expects.
    copyHTML: (html, text) => send(CLIPBOARD_CHANNELS.copyHtml, html, text),
    copyRTF: rtf => send(CLIPBOARD_CHANNELS.copyRtf, rtf),
  };
}

export function createSpellcheckBridge({ send }: MainSide): SpellcheckBridge {
  // The list crosses as one argument and is not spread, so an empty list still arrives as a list.
  return { setSpellCheckLanguages: langs => send(SPELLCHECK_CHANNEL, langs) };
}

export function createPowerBridge({ send }: MainSide): PowerBridge {
  return {
    // No count of calls is kept here: two calls to preventSleep and one to allowSleep cross as
    // just that.
    preventSleep: () => send(POWER_CHANNELS.preventSleep),
    allowSleep: () => send(POWER_CHANNELS.allowSleep),
  };
}

export function createMediaBridge({ request }: MainSide): MediaBridge {
  return {
    media: {
      getAccessStatus: kind => request(MEDIA_CHANNELS.accessStatus, kind),
      requestAccess: kind => request(MEDIA_CHANNELS.requestAccess, kind),
      openPrivacySettings: kind => request(MEDIA_CHANNELS.openPrivacySettings, kind),
      supportsSystemAudio: () => request(MEDIA_CHANNELS.supportsSystemAudio),
    },
  };
}

/**
 * Setting is sent without an answer; a page that must know what holds afterwards asks through one
 * of the two reads.
 */
export function createAutoStartBridge({ request, send }: MainSide): AutoStartBridge {
  return {
    getAutoStart: () => request(AUTO_START_CHANNELS.read),
    setAutoStart: enabled => send(AUTO_START_CHANNELS.set, enabled),
    getAutoStartState: () => request(AUTO_START_CHANNELS.readState),
    openLoginItemsSettings: () => request(AUTO_START_CHANNELS.openSettings),
  };
}

export function createDndBridge({ request, send, event }: MainSide): DndBridge {
  return {
    setDND: enabled => send(DND_CHANNELS.set, enabled),
    getDND: () => request(DND_CHANNELS.read),
    onDNDChange: event(DND_CHANNELS.changed),
  };
}

/**
 * A check is sent, not requested, so its outcome is heard through the events. Subscribing before
 * checkForUpdates leaves no gap in which news could come first.
 */
export function createUpdatesBridge({ request, send, event }: MainSide): UpdatesBridge {
  return {
    onUpdateChecking: event(UPDATE_CHANNELS.checking),
    onUpdateAvailable: event(UPDATE_CHANNELS.available),
    onUpdateNotAvailable: event(UPDATE_CHANNELS.notAvailable),
    onUpdateDownloaded: event(UPDATE_CHANNELS.downloaded),
    onUpdateDownloadProgress: event(UPDATE_CHANNELS.downloadProgress),
    onUpdateError: event(UPDATE_CHANNELS.error),
    checkForUpdates: () => send(UPDATE_CHANNELS.check),
    installUpdate: () => send(UPDATE_CHANNELS.install),
    getUpdateInstallLocation: () => request(UPDATE_CHANNELS.installLocation),
    moveToApplicationsFolder: () => request(UPDATE_CHANNELS.moveToApplications),
  };
}
