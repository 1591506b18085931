import { once } from 'node:events';
import { request } from 'node:https';
import { expect, onTestFinished } from 'vitest';
import { WebSocket } from 'ws';
import type {
  Connection,
  ConnectionAct,
  ConnectionRoom,
} from '../../../../programs/shared/connections.ts';
import type { ConnectionProvider } from '../../../../src/shared/contracts/connection-providers.ts';
import type { Run } from './running-application.ts';

/** What the workspace's page shows of a mailbox or a drive, and what the person does there. */
export function connectionWindow(run: Run, room: ConnectionRoom, provider: ConnectionProvider) {
  const { port, ...asPage } = run.asPage();
  const page = new WebSocket(`wss://127.0.0.1:${port}/ws/${room}`, asPage);
  onTestFinished(() => page.terminate());
  let shown: Connection | undefined;
  page.on('message', told => {
    const connections: Connection[] = JSON.parse(String(told));
    shown = connections.find(connection => connection.provider === provider);
  });
  page.on('error', () => {});
  return {
    shows: (expected: Partial<Connection>) => expect.poll(() => shown).toMatchObject(expected),
    async act(act: ConnectionAct) {
      const call = request({ ...run.asPage(), method: 'POST', path: `/ws/${room}` });
      // A connection may break once it was used; an ask that fails still fails here.
      call.on('error', () => {});
      const [answer] = await once(call.end(JSON.stringify({ provider, act })), 'response');
      // Else the call goes on, and fails once a lock cuts its connection.
      answer.resume();
      expect(answer.statusCode).toBe(204);
    },
  };
}
