import type { NoticeKind } from '../../src/main/local/account/service/account-codes.ts';
import type { DeviceRegistration } from '../../src/main/local/account/service/account-service.ts';
import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import type {
  Account,
  WaitingDeletion,
} from '../../src/main/local/account/service/answers/account-answers.ts';
import type { Notice } from '../../src/main/local/account/service/answers/notice-answers.ts';

/** Everything the service remembers; secrets by their digests only. */
export interface AccountEntry {
  readonly accountId: string;
  /** The directory's lasting name for the person. */
  readonly subject: string;
  readonly way: AccountWay;
  email: string;
  name: string;
  readonly createdAt: string;
  state: Account['state'];
  /** The person said yes to the computer on which the account was made. */
  confirmed: boolean;
  documents: Account['documents'][number][];
  deletion: WaitingDeletion | null;
  computers: ComputerEntry[];
  /** They are told so when they come back. */
  removedComputers: ComputerEntry[];
  notices: NoticeEntry[];
}

export interface ComputerEntry extends DeviceRegistration {
  readonly deviceId: string;
  /** The thumbprint of its device key. */
  readonly jkt: string;
  readonly createdAt: string;
  lastSeenAt: string;
  signedInAt: string;
  /** When the person typed their credentials for the sessions in force, in seconds. */
  authTime: number;
  chain: SessionChain | null;
}

/** One renewal handle after the other. */
interface SessionChain {
  readonly chainId: string;
  handle: string;
  expiresAt: string;
  /** The last handle, which may come again while nobody knows whether its answer arrived. */
  spent: { readonly handle: string; readonly at: string } | null;
}

/** As the computers of the account are told of it. */
export type NoticeEntry = Extract<Notice, { readonly kind: NoticeKind }>;
