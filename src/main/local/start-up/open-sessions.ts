/*
 * Sets the rules for the program's sessions and hands back the one for the workspace's pages. The
 * listener and the refusal of permissions come first, then both partitions are switched to direct
 * connections, and the caller gets the session only after both attempts.
 */
import type { Session } from '../../../platform/sessions.ts';
import {
  LOCAL_PAGE_PARTITION,
  SHELL_WINDOW_PARTITION,
} from '../../../shared/contracts/local-constants.ts';
import type { Log } from '../../../shared/guarded.ts';
import { configureLocalSpellCheck } from '../../web-safety/local-spell-check.ts';
import { refuseEveryPermission, useNoProxy } from '../session/session-rules.ts';
import type { ShellPorts } from './shell-ground.ts';

/** Readies every session before its first page, and answers that of the workspace's own pages. */
export async function openSessions({
  desktop: { application, sessions },
  log,
}: ShellPorts): Promise<Session> {
  // Registered before the partitions below are asked for, because a listener hears only sessions
  // created after it.
  sessions.on('created', session => configureLocalSpellCheck(session, application.platform));
  refuseEveryPermission(sessions.default);
  const pageSession = sessions.fromPartition(LOCAL_PAGE_PARTITION);
  await Promise.all([
    connectDirectly(sessions.fromPartition(SHELL_WINDOW_PARTITION), 'shell window', log),
    connectDirectly(pageSession, 'page', log),
  ]);
  return pageSession;
}

async function connectDirectly(session: Session, name: string, log: Log) {
  // A false is only logged, so the start goes on with the system's proxy.
  if (await useNoProxy(session)) return;
  log(`the ${name} session keeps the system proxy settings: LOCAL_NO_PROXY_NOT_SET`);
}
