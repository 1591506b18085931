import type { Connection } from '../../../shared/connections.ts';
import { shownValue } from '../shown-value.ts';
import type { Workspace } from '../workspace.ts';

export type ShownConnections = ReturnType<typeof shownConnections>;

/** The mailboxes or the drives, as the workspace last told of them. */
export function shownConnections({ follow, ask }: Workspace['mailboxes']) {
  const all = shownValue<readonly Connection[]>([]);
  follow(all.become);
  return Object.freeze({ all: all.now, onChange: all.onChange, ask });
}
