import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import type { Clock } from '../../shared/timers.ts';
import type { IdleLockHost } from '../idle-lock/idle-lock-ports.ts';
import type { LocalApplication } from '../local/application/local-application.ts';
import type { LocalShellSettings } from '../local/preferences/local-shell-settings.ts';
import type { MainWindowMaker } from '../main-window/main-window.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import type { WorkGuard } from '../work-guard/work-guard.ts';
import type { Leaving } from './window-ports.ts';

export interface DesktopShellOptions extends Omit<PageModuleGround, 'workspacePage' | 'clock'> {
  readonly application: Pick<
    LocalApplication,
    'pageGate' | 'lockNow' | 'windowChanged' | 'followPageLanguage'
  >;
  readonly mainWindow: MainWindowMaker;
  /** The person wants no notifications. */
  readonly isDNDEnabled: () => boolean;
  readonly language: () => InterfaceLanguage;
  /** In which language the workspace's pages are written. */
  readonly preferences: Pick<
    LocalShellSettings,
    'pageLanguage' | 'shellLanguage' | 'idleLockMinutes'
  >;
  readonly questions: RecordingQuestions;
  readonly cover: CoverPorts;
  /** Tells a page's Save dialog what it is about. */
  readonly downloadDialogTitle: () => string;
  /** Makes what answers the pages' calls. */
  readonly pageModules: (ground: PageModuleGround) => readonly PageModule[];
  readonly makeWorkGuard: (ground: PageModuleGround) => WorkGuard;
  readonly clock?: Clock | undefined;
}

/** What a cover leaves behind and says. */
type CoverPorts = Pick<IdleLockHost, 'marker' | 'noticeWords' | 'coverExtension'>;

/** What the program itself does for the person, and a quit would end. */
export interface QuitBreaksOff {
  readonly question: RecordingQuestion;
  /** Aborts when it is done: whoever still thinks about the question gets to read how it ended. */
  readonly over: AbortSignal;
  /** From then on it need not look out for that. */
  readonly answered: () => void;
}

/** The question before whatever would cut a recording. */
export interface RecordingQuestions {
  words(kind: Leaving): RecordingQuestion;
  /** Null: nothing of the kind is under way. `losesTyped`: in a page that a lock has ended. */
  quitBreaksOff?(losesTyped: boolean): QuitBreaksOff | null;
  /** True: stop the recording. An aborted signal answers false. */
  ask(question: RecordingQuestion, signal: AbortSignal): Promise<boolean>;
  bringForward(): void;
}

export interface RecordingQuestion {
  readonly message: string;
  /** The safe answer. */
  readonly keep: string;
  readonly stop: string;
}
