import { CONNECTION_PROVIDERS } from '../../src/shared/contracts/connection-providers.ts';
import {
  type Guarded,
  isBoolean,
  isCode,
  listOf,
  nullable,
  oneOf,
  record,
  text,
  whole,
} from '../../src/shared/strict-read.ts';

export const isConnectionProvider = oneOf(CONNECTION_PROVIDERS);

/** How a mailbox or a drive stands, as the workspace's page shows it; one of each provider. */
const isConnection = record(
  {
    provider: isConnectionProvider,
    /** As which the person knows the account; null while none is connected. */
    address: nullable(text(320)),
    state: oneOf(['absent', 'connecting', 'connected', 'needs-reconnect', 'disconnecting']),
    /** The provider lets the workspace in. */
    isOpen: isBoolean,
    /** Why the last thing asked of it did not happen. */
    problem: nullable(isCode),
  },
  {
    /** The provider is asked again at this time, which it may have named itself. */
    nextTryAt: whole(0),
    /** Of a drive that is open no further than to the files that the person picked there. */
    pickedFiles: whole(0),
    /** More were picked at once than can be taken. */
    leftOutFiles: whole(0),
  },
);
export type Connection = Guarded<typeof isConnection>;
export const areConnections = listOf(isConnection, CONNECTION_PROVIDERS.length);

/** What the page may ask of one; "revoke" disconnects it and has the provider forget the workspace. */
export const CONNECTION_ACTS = Object.freeze([
  'connect',
  'cancel',
  'disconnect',
  'revoke',
] as const);
export type ConnectionAct = (typeof CONNECTION_ACTS)[number];

/** As the workspace's web names them, each with connections of its own. */
export type ConnectionRoom = 'mailboxes' | 'drives';
