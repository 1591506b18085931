import type { CodedProblem, Moment, SignInWay } from './local-window-contract.ts';

/** What the account screens hand to the card that shows them; dates are texts already. */
export interface AccountScreensView {
  readonly screen: 'account' | 'computers' | 'delete' | 'rename' | 'change' | 'done' | 'working';
  readonly signedIn: boolean;
  readonly busy: boolean;
  /** What the person waits for goes on in the browser. */
  readonly inBrowser?: true;
  readonly email?: string | null;
  readonly name?: string | null;
  readonly createdOn?: string | null;
  readonly documents?: readonly {
    readonly document: 'terms' | 'privacy';
    readonly version: string;
    readonly acceptedOn: string;
  }[];
  readonly deletionDueOn?: string | null;
  readonly deletionAskedBy?: { readonly deviceId: string; readonly name: string } | null;
  readonly computers?: readonly AccountComputer[] | null;
  readonly maxDevices?: number | null;
  readonly notices?: readonly AccountNotice[];
  readonly unread?: readonly string[];
  /** How the last step went. */
  readonly sentences?: readonly AccountSentence[];
  readonly suspended?: boolean;
  readonly signInOffered?: boolean;
  readonly signInWays?: readonly SignInWay[];
  readonly lastSignInWay?: SignInWay | null;
  readonly signInAgainOffered?: boolean;
  readonly removalOffered?: boolean;
  readonly keepRemoveOffer?: { readonly deviceId: string; readonly name: string } | null;

  /** The change that the person is asked to prove. */
  readonly change?: AccountChange | null;
  readonly pinError?: CodedProblem | null;
  readonly freshStep?: boolean;
  readonly proofStep?: 'pin' | 'key';
  readonly keyMadeThisRun?: boolean;
}

export interface AccountChange {
  readonly kind:
    | 'remove'
    | 'keep-remove'
    | 'rename'
    | 'delete'
    | 'delete-suspended'
    | 'export'
    | 'sign-in';
  readonly name?: string;
  readonly way?: SignInWay;
}

export interface AccountComputer {
  readonly deviceId?: string;
  readonly name?: string;
  readonly platform?: 'windows' | 'macos';
  readonly current?: boolean;
  readonly offers?: 'remove' | 'keep-remove' | null;
  readonly addedAt?: string;
  readonly lastUsedAt?: string;
  readonly added?: Moment | null;
  readonly lastUsed?: Moment | null;
}

export interface AccountNotice {
  readonly title: 'noticeTitle' | 'noticeAddedTitle' | 'noticeRemovedTitle';
  readonly body:
    | 'noticeAddedBody'
    | 'noticeAddedBodyPlain'
    | 'noticeAddedBodyRemoved'
    | 'noticeRemovedBody'
    | 'noticeRemovedBodyShort'
    | 'accountExportedNotice'
    | 'accountExportedNoticeShort'
    | 'deletionCancelledBody'
    | 'noticeUnknownKind';
  readonly name?: string;
  readonly platform?: 'windows' | 'macos';
  readonly date?: string;
  readonly when?: string;
}

/** One line: a text's key with its values, or `code` with the code that has the sentence. */
export interface AccountSentence {
  readonly key:
    | 'code'
    | 'removeComputerDone'
    | 'computersRemovalRefused'
    | 'removalFrozen'
    | 'keepRemoveThisComputerLimit'
    | 'keepRemoveGone'
    | 'keepKeptNotRemoved'
    | 'keepRemoveNeedsSignIn'
    | 'deletionCancelledBody'
    | 'deletionRequestedTitle'
    | 'deletionWaitingBody'
    | 'deletionWaitingSuspendedBody'
    | 'accountExportSaved'
    | 'reauthStale'
    | 'reauthNoTime'
    | 'signInOtherAccount'
    | 'signInNoAccountHere';
  readonly code?: string;
  readonly name?: string;
  readonly date?: string;
  readonly seconds?: number;
}
