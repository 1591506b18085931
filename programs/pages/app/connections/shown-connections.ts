import { listenerList } from '../../../../src/shared/listeners.ts';
import type { Connection } from '../../../shared/connections.ts';
import type { WorkspaceConnections } from '../workspace.ts';

export type ShownConnections = ReturnType<typeof shownConnections>;

/** The mailboxes or the drives, as the workspace last told of them. */
export function shownConnections({ follow, ask }: WorkspaceConnections) {
  const changed = listenerList();
  let all: readonly Connection[] = [];
  follow(told => {
    all = told;
    changed.tell();
  });
  return Object.freeze({ all: () => all, onChange: changed.add, ask });
}
