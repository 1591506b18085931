/*
 * Binds the page's calls for notifications, system state, updates, media and radio to named
 * channels, as tables that hold no state of their own. Each entry starts from `anybody`, `panels`
 * or `workspace`, which says whose call counts, or from `hears`, which brings news to the page.
 * `sends` expects no answer and `asks` gets one, and `othersGet` names what a page outside the
 * group receives instead. Where a number follows a channel it equals the count of arguments in the
 * type, optional ones included, so the two must change together.
 */
import type {
  RadioAvailability,
  RadioNowPlaying,
  RadioQuery,
  RadioSearchResult,
  RadioTuneResult,
} from '../radio.ts';
import { anybody, hears, hearsEither, panels, workspace } from './page-call.ts';

/** What the page's bridge reads before the page begins. */
export const identity = {
  /** Undefined for a page that is not the workspace's own. */
  appName: panels.reads<string | undefined>('app:get-installed-name-sync'),
  deepLinkScheme: anybody.reads<string | null>('app:get-deep-link-scheme-sync'),
};

/**
 * The three listeners share `NotificationNews`; an action adds the chosen `actionId` and a reply
 * adds its text, while a dismissal brings nothing more.
 */
export const notifications = {
  /** Unread things, and whether a call goes on; what is left out stays as it was. */
  updateTrayBadge: workspace.sends<[counts: TrayBadge]>('tray:update-badge', 1),
  showNotification: workspace.sends<[options: NotificationOptions]>('notification:show', 1),
  onNotificationAction: hears<NotificationNews & { readonly actionId: string }>(
    'notification:action',
  ),
  onNotificationReply: hears<NotificationNews & { readonly reply: string }>('notification:reply'),
  onNotificationDismissed: hears<NotificationNews>('notification:dismissed'),
  updateBadgeCount: workspace.sends<[count: number]>('badge:update', 1),
};

/**
 * A count goes down only when it is sent: `{ emails: 0 }` clears the mails and leaves `teams` and
 * `onCall` alone, whereas `{}` changes nothing. `onCall` stands outside the record because its
 * value is no number.
 */
type TrayBadge = Partial<
  Readonly<Record<'emails' | 'teams' | 'whatsapp' | 'reminders' | 'tasks', number>>
> & { readonly onCall?: boolean };

interface NotificationOptions {
  readonly title: string;
  readonly body: string;
  readonly type: string;
  readonly urgency?: 'low' | 'normal' | 'critical';
  readonly muted?: boolean;
  readonly hasReply?: boolean;
  readonly replyPlaceholder?: string;
  /** Only the first three count. */
  readonly actions?: readonly { readonly id: string; readonly text: string }[];
  /**
   * `showNotification` is sent without an answer, so a page that wants to match later news to this
   * notification has to choose the id itself.
   */
  readonly notificationId?: string;
  /** The path to which a click leads. */
  readonly link?: string;
}

interface NotificationNews {
  readonly notificationId: string;
  readonly type: string;
  /**
   * May be missing, so a listener needs a way to go on without a path.
   */
  readonly link?: string;
}

/**
 * In `hearsEither` the first channel means true and the second false, so swapping the battery pair
 * would turn its meaning round. The event tells of changes; `getPowerState` gives the state to
 * begin with.
 */
export const system = {
  /** The shell's own lock answers the computer in this edition: these four are never heard. */
  onSystemLock: hears('system:lock'),
  onSystemUnlock: hears('system:unlock'),
  onSystemSuspend: hears('system:suspend'),
  onSystemResume: hears('system:resume'),
  onNetworkStatusChange: hears<{ readonly online: boolean }>('system:network-status'),
  onMemoryPressure: hears<{ readonly level: 'high' | 'critical' }>('os:memory-pressure'),
  /** True: the computer goes on from its battery. */
  onBatteryChange: hearsEither('system:on-battery', 'system:on-ac'),
  getPowerState: anybody.asks<() => { readonly onBattery: boolean }>('system:get-power-state'),
  /** In seconds. */
  getSystemIdleTime: workspace.asks<() => number>('system:get-idle-time').othersGet(0),
};

/**
 * The theme comes in two forms: the event's `true` equals the answer `'dark'`. The accent has no
 * leading `#`, which a CSS colour needs.
 */
export const appearance = {
  /** True: dark. */
  onThemeChange: hears<boolean>('theme:changed'),
  getSystemTheme: anybody.asks<() => 'dark' | 'light'>('theme:get-system'),
  /** Six upper-case hexadecimal digits. */
  getAccent: anybody.asks<() => string>('accent:get'),
  onAccentChange: hears<string>('accent:changed'),
};

export const clipboard = {
  /** `text`: the same for where no look can be pasted. */
  copyHTML: workspace.sends<[html: string, text?: string]>('clipboard:copy-html', 2),
  copyRTF: workspace.sends<[rtf: string]>('clipboard:copy-rtf', 1),
};

/**
 * The whole list is one argument: two languages in one array still count as 1.
 */
export const spelling = {
  setSpellCheckLanguages: anybody.sends<[langs: readonly string[]]>('spellcheck:set-languages', 1),
};

/** The program keeps itself up to date beside its pages, which only hear that there is no service. */
export const updates = {
  onUpdateChecking: hears('update:checking'),
  onUpdateAvailable: hears<string>('update:available'),
  onUpdateNotAvailable: hears<string>('update:not-available'),
  onUpdateDownloaded: hears<string>('update:downloaded'),
  onUpdateDownloadProgress: hears<unknown>('update:download-progress'),
  onUpdateError: hears<{ readonly message: string; readonly code?: string }>('update:error'),
  checkForUpdates: workspace.sends('update:check'),
  installUpdate: workspace.sends('update:install'),
  getUpdateInstallLocation: workspace
    .asks<() => UpdateInstallLocation | null>('update:get-install-location')
    .othersGet(null),
  moveToApplicationsFolder: workspace
    .asks<() => { readonly moved: boolean; readonly reason?: string }>(
      'update:move-to-applications',
    )
    .othersGet({ moved: false, reason: 'untrusted-sender' }),
};

interface UpdateInstallLocation {
  /**
   * An open string, so the compiler won't point out a case that a page leaves unhandled.
   */
  readonly status: string;
  readonly canMoveToApplications: boolean;
  readonly updatesCanInstall: boolean;
}

export const power = {
  preventSleep: workspace.sends('power:prevent-sleep'),
  allowSleep: workspace.sends('power:allow-sleep'),
};

/**
 * Setting brings no answer; a page learns the outcome from `getDND` or `onDNDChange`.
 */
export const doNotDisturb = {
  setDND: workspace.sends<[enabled: boolean]>('dnd:set', 1),
  getDND: anybody.asks<() => boolean>('dnd:get'),
  onDNDChange: hears<boolean>('dnd:changed'),
};

export const autoStart = {
  getAutoStart: workspace.asks<() => boolean>('app:get-auto-start').othersGet(false),
  setAutoStart: workspace.sends<[enabled: boolean]>('app:set-auto-start', 1),
  getAutoStartState: workspace
    .asks<() => AutoStartState>('app:get-auto-start-state')
    .othersGet({ openAtLogin: false, status: 'unknown' }),
  openLoginItemsSettings: workspace.asks<() => void>('app:open-login-items-settings'),
};

/**
 * `openAtLogin: false` alone doesn't prove that the start is off: pages outside the workspace get
 * it together with `'unknown'`. `getAutoStart` can't show this difference, as both cases are plain
 * `false` there.
 */
export interface AutoStartState {
  readonly openAtLogin: boolean;
  readonly status: 'enabled' | 'not-registered' | 'requires-approval' | 'unknown';
}

/**
 * Panels may look up a status, but asking the person for access is left to the workspace.
 */
export const media = {
  getAccessStatus: panels
    .asks<(kind: MediaKind) => MediaAccessStatus>('media:get-access-status', 1)
    .othersGet('unknown'),
  requestAccess: workspace
    .asks<(kind: Exclude<MediaKind, 'screen'>) => boolean>('media:request-access', 1)
    .othersGet(false),
  openPrivacySettings: workspace.asks<(kind: MediaKind) => void>('media:open-privacy-settings', 1),
  supportsSystemAudio: panels.asks<() => boolean>('media:supports-system-audio').othersGet(false),
};

/**
 * `requestAccess` takes this type without `'screen'`, so a kind added here becomes one that can be
 * requested too, unless it is excluded there.
 */
type MediaKind = 'microphone' | 'camera' | 'screen';
type MediaAccessStatus = 'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown';

/** Undefined stands for an answer that the lock kept back. */
export const radio = {
  isAvailable: panels
    .asks<() => RadioAvailability | undefined>('radio:is-available')
    .othersGet({ available: false, reason: 'disabled' }),
  /** Never rejects. */
  searchStations: panels
    .asks<(query?: RadioQuery) => RadioSearchResult>('radio:search-stations', 'shaped')
    .othersGet({ ok: false, code: 'radio-unavailable' }),
  tune: panels
    .asks<(stationId: string) => RadioTuneResult | undefined>('radio:tune', 1)
    .othersGet({ ok: false, code: 'radio-unavailable' }),
  stop: panels.asks<(token: string) => void>('radio:stop', 1),
  onNowPlaying: hears<RadioNowPlaying>('radio:now-playing', 'shaped'),
};
