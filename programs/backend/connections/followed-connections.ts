import type { MailActivityState } from '../../../src/main/local/mail/mail-channel-messages.ts';
import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../src/shared/contracts/connection-providers.ts';
import { recordOf } from '../../../src/shared/record-of.ts';
import { type Clock, every, settledStep } from '../../../src/shared/timers.ts';
import type { Connection } from '../../shared/connections.ts';
import type { ShellMail } from '../main-side/shell-mail.ts';
import { latestFollowers } from '../web/followers.ts';
import { type ConnectionAsks, heldConnection } from './held-connection.ts';

export type FollowedConnections = ReturnType<typeof followedConnections>;

interface FollowedConnectionsPorts {
  readonly asks: ConnectionAsks;
  /** What the person and the computer do now. */
  readonly onActivity: ShellMail['onActivity'];
  /** One of them stands otherwise than before. */
  readonly onChanged: (listener: () => void) => void;
  readonly clock: Clock;
}

/** In these nothing is asked of a provider. */
const AT_REST: readonly MailActivityState[] = ['locked', 'asleep', 'offline'];
const LOOK_AGAIN_MS = 10_000;
/** Within this time every connect has ended. */
const LONGEST_CONNECT_MS = 600_000;

/** The person's mailboxes, or their drives, with every open page kept in step. */
export function followedConnections({
  asks,
  onActivity,
  onChanged,
  clock,
}: FollowedConnectionsPorts) {
  let isKnown = false;
  let isAtRest = true;
  let changes = 0;
  const pages = latestFollowers<Connection>(tell => isKnown && tell(shown()));
  const changed = () => {
    changes += 1;
    if (isKnown) pages.tell(shown());
  };
  const connections = recordOf(CONNECTION_PROVIDERS, provider =>
    heldConnection(provider, { asks, clock, changed }),
  );
  const all = Object.values(connections);
  const shown = () => all.map(({ current }) => current());
  const closing = () => {
    for (const { closing } of all) closing();
  };

  const again = settledStep(clock, LOOK_AGAIN_MS, () => void read());
  async function read(): Promise<void> {
    const before = changes;
    const answer = await asks.list();
    // As for a moment without the key store.
    if (!answer.ok) return again.later();
    // The list may be older than a connect that ended meanwhile.
    if (changes !== before) return read();
    isKnown = true;
    for (const provider of CONNECTION_PROVIDERS) {
      const connection = connections[provider];
      connection.become(answer.accounts.find(account => account.provider === provider) ?? null);
      if (!isAtRest) void connection.open();
    }
  }

  // This program may have been restarted while the person signs in, and nothing tells it the end.
  const stopLooking = every(clock, LOOK_AGAIN_MS, () => {
    if (!isAtRest) void read();
  });
  clock.after(LONGEST_CONNECT_MS, stopLooking);

  onChanged(read);
  onActivity(state => {
    if (state === 'locked' || state === 'asleep') closing();
    isAtRest = AT_REST.includes(state);
    if (isAtRest) for (const { rest } of all) rest();
    if (!isAtRest || !isKnown) void read();
  });
  return Object.freeze({
    follow: pages.follow,
    of: (provider: ConnectionProvider) => ({
      ...connections[provider],
      connect() {
        for (const other of all) if (other !== connections[provider]) other.giveWay();
        return connections[provider].connect();
      },
    }),
    /**
     * Called when a PIN card covers the workspace. The main side then cancels a sign-in in
     * progress, but the connected accounts stay connected.
     */
    closing,
    /** Called when the user sees the workspace again after a lock or a cover. */
    workspaceShown() {
      for (const { workspaceShown } of all) workspaceShown();
    },
    /** Called at each lock. Disconnects all pages, and forgets which accounts can be accessed. */
    lock() {
      pages.drop();
      // Set here too, because the main side may report a short lock only after the next unlock.
      isAtRest = true;
      for (const { lock } of all) lock();
    },
  });
}
