import type { Session } from '../../platform/sessions.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import { isWordEditor } from './view-record.ts';
import type { ViewRegistry } from './view-registry.ts';

interface LockedNetPorts {
  readonly ground: Pick<PageModuleGround, 'desktop' | 'gate'>;
  readonly registry: Pick<ViewRegistry, 'records' | 'onReleased'>;
}

/**
 * Keeps pages from outside off the net while the workspace is locked, for the workers that they
 * leave behind run on. Only the site of a document that is still open stays within its reach.
 * Answers what ends them and their open connections once a lock has begun.
 */
export function netWhileLocked({ ground, registry }: LockedNetPorts): () => void {
  const { sessions } = ground.desktop;
  const outside: Session[] = [];

  const hasDocument = (session: Session) =>
    registry.records().some(record => isWordEditor(record) && record.view.page.session === session);
  const mayGoOut = (session: Session) =>
    ground.gate.pageGateEpoch() !== null || hasDocument(session);

  function watch(session: Session) {
    outside.push(session);
    session.setNetRule(() => mayGoOut(session));
  }
  // The sessions of the workspace's own page and of the cards were there before.
  watch(sessions.default);
  sessions.on('created', watch);

  function cut() {
    for (const session of outside) if (!mayGoOut(session)) session.cutConnections();
  }
  registry.onReleased(cut);
  return () => {
    cut();
    for (const session of outside) if (!mayGoOut(session)) session.endWorkers();
  };
}
