import type { Notification, NotificationOptions } from '../../platform/notifications.ts';
import type { Page } from '../../platform/pages.ts';
import type { Window } from '../../platform/windows.ts';
import type { Refusal } from '../../shared/coded-error.ts';
import type { Log } from '../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import type { Clock } from '../../shared/timers.ts';
import type { CoverCard, WindowPlacement } from '../desktop-shell/window-ports.ts';
import type { PageGate } from '../page-gate/page-gate.ts';
import type { CoverMarker } from './cover-marker.ts';

/** What a lock may turn into a cover for: nobody was there, the person's Lock, their close, the screen lock. */
export type CoverReason = 'idle' | 'request' | 'close' | 'os-lock';

export interface HoldState {
  readonly covered: boolean;
  /** The cover's number; null without one. */
  readonly cover: number | null;
  readonly boundAt: number | null;
  readonly boundTime: string | null;
  /** The recording is being saved, and then the workspace locks. */
  readonly saving: boolean;
}

export type UncoverAnswer =
  { readonly uncovered: true } | ({ readonly uncovered: false } & Omit<Refusal, 'ok'>);

/** What the hold asks of the workspace's side. */
export interface IdleLockHost {
  readonly gate: Pick<
    PageGate,
    | 'pageGateEpoch'
    | 'lockUnderWay'
    | 'beginCoverMode'
    | 'endCoverMode'
    | 'coverModeActive'
    | 'openPageDialogs'
    | 'closePageFileDialogs'
    | 'acquireBrowserViewHold'
    | 'beginIdleLockPass'
  >;
  readonly clock: Clock;
  readonly log: Log;
  readonly idleSeconds: () => number;
  /** After how much idle time the workspace locks; null: never by itself. */
  readonly limitSeconds: () => number | null;
  readonly language: () => InterfaceLanguage;
  readonly keepComputerAwake: () => () => void;
  readonly createNotification: (options: NotificationOptions) => Notification;
  /** Keeps it among those that a lock withdraws. */
  readonly remember: (notification: Notification) => void;
  /** The words of the notice that the windows are covered until then; null: none. */
  readonly noticeWords: (
    boundTime: string,
  ) => { readonly title: string; readonly body: string } | null;

  /** The live page windows, the main one first, without those that close. */
  readonly pageWindows: () => readonly Window[];
  /** All other live windows that face a page. */
  readonly otherWindows: () => readonly Window[];
  readonly mainWindow: () => Window | null;
  /** Every page of the program, embedded ones too. */
  readonly allPages?: (() => readonly Page[]) | undefined;
  /** Whether the page holds a call. */
  readonly inCall?: ((page: Page) => boolean) | undefined;
  readonly placement: () => WindowPlacement;
  readonly card: () => CoverCard | null;
  /** The person pressed the notice. */
  readonly bringCard: () => void;
  readonly marker: CoverMarker | null;

  /** What every lock does first. */
  readonly itemZero: () => void;
  readonly withdrawNotifications: () => void;
  readonly releasePageKeepAwake: () => void;
  readonly clearOwnClipboard: () => void;
  readonly refusePickerAndApprovals: () => void;
  readonly abortMessageBoxes: () => void;
  /** Resolves once the page kept its work, or at the deadline by the clock's elapsed time. */
  readonly askToPreserve: (page: Page, deadlineAt: number) => Promise<unknown>;
  readonly lock: () => Promise<void>;

  /** All of them when absent. */
  readonly coverReasons?: readonly CoverReason[] | undefined;
  /** True: a page in a call keeps its sound. */
  readonly callsCover?: boolean | undefined;
  /** True: not only the idle lock covers, but also the person's Lock, their close and the screen lock. */
  readonly coverExtension?: boolean | undefined;
}
