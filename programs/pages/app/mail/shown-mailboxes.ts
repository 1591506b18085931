/*
 * Keeps the latest list of mailboxes for views to read, and passes on changes and requests.
 */
import { listenerList } from '../../../../src/shared/listeners.ts';
import type { Mailbox } from '../../../shared/mailboxes.ts';
import type { Workspace } from '../workspace.ts';

export type ShownMailboxes = ReturnType<typeof shownMailboxes>;

/** The mailboxes as the workspace last told of them. */
export function shownMailboxes({
  followMailboxes,
  askMailbox,
}: Pick<Workspace, 'followMailboxes' | 'askMailbox'>) {
  const changed = listenerList();
  let all: readonly Mailbox[] = [];
  // The list is replaced before the listeners hear of it, so they read the new one.
  followMailboxes(told => {
    all = told;
    changed.tell();
  });
  return Object.freeze({ all: () => all, onChange: changed.add, ask: askMailbox });
}
