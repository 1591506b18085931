import type {
  RadioAvailability,
  RadioNowPlaying,
  RadioQuery,
  RadioSearchResult,
  RadioTuneResult,
} from '../radio.ts';
import type { PageEvent } from './page-event.ts';

export interface NotificationsBridge {
  /** Unread things, and whether a call goes on; what is left out stays as it was. */
  updateTrayBadge(
    counts: Partial<
      Readonly<Record<'emails' | 'teams' | 'whatsapp' | 'reminders' | 'tasks', number>>
    > & { readonly onCall?: boolean },
  ): void;
  showNotification(options: NotificationOptions): void;
  readonly onNotificationAction: PageEvent<NotificationNews & { readonly actionId: string }>;
  readonly onNotificationReply: PageEvent<NotificationNews & { readonly reply: string }>;
  readonly onNotificationDismissed: PageEvent<NotificationNews>;
  updateBadgeCount(count: number): void;
}

export interface NotificationOptions {
  readonly title: string;
  readonly body: string;
  readonly type: string;
  readonly urgency?: 'low' | 'normal' | 'critical';
  readonly muted?: boolean;
  readonly hasReply?: boolean;
  readonly replyPlaceholder?: string;
  /** Only the first three count. */
  readonly actions?: readonly { readonly id: string; readonly text: string }[];
  readonly notificationId?: string;
  /** The path to which a click leads. */
  readonly link?: string;
}

interface NotificationNews {
  readonly notificationId: string;
  readonly type: string;
  readonly link?: string;
}

export interface SystemBridge {
  /** The shell's own lock answers the computer in this edition: these four are never heard. */
  readonly onSystemLock: PageEvent;
  readonly onSystemUnlock: PageEvent;
  readonly onSystemSuspend: PageEvent;
  readonly onSystemResume: PageEvent;
  readonly onNetworkStatusChange: PageEvent<{ readonly online: boolean }>;
  readonly onMemoryPressure: PageEvent<{ readonly level: 'high' | 'critical' }>;
  /** True: the computer goes on from its battery. */
  readonly onBatteryChange: PageEvent<boolean>;
  getPowerState(): Promise<{ readonly onBattery: boolean }>;
  /** In seconds. */
  getSystemIdleTime(): Promise<number>;
}

export interface AppearanceBridge {
  /** True: dark. */
  readonly onThemeChange: PageEvent<boolean>;
  getSystemTheme(): Promise<'dark' | 'light'>;
  /** Six upper-case hexadecimal digits. */
  getAccent(): Promise<string>;
  readonly onAccentChange: PageEvent<string>;
}

export interface ClipboardBridge {
  /** `text`: the same for where no look can be pasted. */
  copyHTML(html: string, text?: string): void;
  copyRTF(rtf: string): void;
}

export interface SpellcheckBridge {
  setSpellCheckLanguages(langs: readonly string[]): void;
}

export interface PowerBridge {
  preventSleep(): void;
  allowSleep(): void;
}

export interface MediaBridge {
  readonly media: {
    getAccessStatus(
      kind: MediaKind,
    ): Promise<'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown'>;
    requestAccess(kind: Exclude<MediaKind, 'screen'>): Promise<boolean>;
    openPrivacySettings(kind: MediaKind): Promise<void>;
    supportsSystemAudio(): Promise<boolean>;
  };
}

export type MediaKind = 'microphone' | 'camera' | 'screen';

export interface AutoStartBridge {
  getAutoStart(): Promise<boolean>;
  setAutoStart(enabled: boolean): void;
  getAutoStartState(): Promise<AutoStartState>;
  openLoginItemsSettings(): Promise<void>;
}

export interface AutoStartState {
  readonly openAtLogin: boolean;
  readonly status: 'enabled' | 'not-registered' | 'requires-approval' | 'unknown';
}

export interface DndBridge {
  setDND(enabled: boolean): void;
  getDND(): Promise<boolean>;
  readonly onDNDChange: PageEvent<boolean>;
}

/** The program keeps itself up to date beside its pages, which only hear that there is no service. */
export interface UpdatesBridge {
  readonly onUpdateChecking: PageEvent;
  readonly onUpdateAvailable: PageEvent<string>;
  readonly onUpdateNotAvailable: PageEvent<string>;
  readonly onUpdateDownloaded: PageEvent<string>;
  readonly onUpdateDownloadProgress: PageEvent<unknown>;
  readonly onUpdateError: PageEvent<{ readonly message: string; readonly code?: string }>;
  checkForUpdates(): void;
  installUpdate(): void;
  getUpdateInstallLocation(): Promise<{
    readonly status: string;
    readonly canMoveToApplications: boolean;
    readonly updatesCanInstall: boolean;
  } | null>;
  moveToApplicationsFolder(): Promise<{ readonly moved: boolean; readonly reason?: string }>;
}

/** Undefined stands for an answer that the lock kept back. */
export interface RadioBridge {
  readonly radio: {
    isAvailable(): Promise<RadioAvailability | undefined>;
    /** Never rejects. */
    searchStations(query?: RadioQuery): Promise<RadioSearchResult>;
    tune(stationId: string): Promise<RadioTuneResult | undefined>;
    stop(token: string): Promise<void>;
    readonly onNowPlaying: PageEvent<RadioNowPlaying>;
  };
}
