import type { CodedProblem, Moment, SignInWay } from './local-window-contract.ts';

/** What the account screens hand to the card that shows them; dates are texts already. */
export interface AccountScreensView {
  readonly screen: 'account' | 'computers' | 'rename' | 'change' | 'done' | 'working';
  readonly signedIn: boolean;
  readonly busy: boolean;
  /** What the person waits for goes on in the browser. */
  readonly inBrowser?: true;
  /** The account is being read: what concerns this computer alone need not wait for it. */
  readonly onlyReads?: true;

  /** Null, like what follows, while the account was not read. */
  readonly email: string | null;
  readonly name: string | null;
  readonly createdOn: string | null;
  readonly documents: readonly {
    readonly document: 'terms' | 'privacy';
    readonly version: string;
    readonly acceptedOn: string;
  }[];
  readonly deletionDueOn: string | null;
  readonly deletionAskedBy: ComputerName | null;
  readonly computers: readonly AccountComputer[];
  readonly maxDevices: number | null;
  readonly notices: readonly AccountNotice[];
  readonly unread: readonly ('computers' | 'notices')[];

  readonly suspended: boolean;
  readonly signInOffered: boolean;
  /** The masked address of the account to sign in with, where it is known. */
  readonly boundEmail: string | null;
  /** Only where there are several. */
  readonly signInWays?: readonly SignInWay[];
  readonly lastSignInWay?: SignInWay | null;
  readonly removalOffered: boolean;

  /** How the last step went, and what it offers. */
  readonly sentences: readonly AccountSentence[];
  readonly signInAgainOffered: boolean;
  readonly keepRemoveOffer: ComputerName | null;

  /** The change that the person is asked to prove. */
  readonly change: AccountChange | null;
  readonly pinError: CodedProblem | null;
  readonly freshStep?: true;
  readonly proofStep?: 'pin' | 'key';
  readonly keyMadeThisRun?: boolean;
}

export interface ComputerName {
  readonly deviceId: string;
  readonly name: string;
}

/** What the person is asked to prove before it happens. */
export type AccountChange =
  | ({ readonly kind: 'remove' | 'keep-remove' | 'rename' } & ComputerName)
  | { readonly kind: 'delete' | 'delete-suspended' | 'export' }
  | { readonly kind: 'sign-in'; readonly way?: SignInWay }
  /** With them this computer's workspace opens; the account knows nothing of them. */
  | { readonly kind: 'pin' | 'recovery-key' };

export interface AccountComputer extends ComputerName {
  readonly platform: 'windows' | 'macos';
  readonly current: boolean;
  readonly offers: 'remove' | 'keep-remove' | null;
  readonly addedAt: string;
  readonly lastUsedAt: string;
}

/** The same on the card, which says "today" and "yesterday". */
export interface AccountCardView extends AccountScreensView {
  readonly computers: readonly (AccountComputer & {
    readonly added: Moment | null;
    readonly lastUsed: Moment | null;
  })[];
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

/** One line: what a code says, or a text by its key with its values. */
export type AccountSentence =
  | { readonly key: 'code'; readonly code: string }
  | {
      readonly key:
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
        | 'accountExportNotSaved'
        | 'pinChanged'
        | 'reauthStale'
        | 'reauthNoTime'
        | 'signInOtherAccount'
        | 'signInNoAccountHere';
      readonly name?: string;
      readonly date?: string;
      readonly seconds?: number;
    };
