import { once } from 'node:events';
import { request } from 'node:https';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import type { Connection, ConnectionAct } from '../../../../programs/shared/connections.ts';
import { createSyncLineKeeper } from '../../../../src/main/local/log/sync-line-keeper.ts';
import {
  MAIL_PROVIDER_IDS,
  type MailProvider,
} from '../../../../src/main/local/mail/mail-channel-protocol.ts';
import { createMailPart } from '../../../../src/main/local/mail/mail-part.ts';
import { mailConnectionsPart } from '../../../../src/main/local/parts/application-parts.ts';
import { LOCAL_BACKEND_CHILD } from '../../../../src/main/local/programs/child-definitions.ts';
import { browserChoosing, mailProvidersForTest, NOA } from '../../../support/providers.ts';
import { talkativePrograms } from '../../../support/talkative-programs.ts';
import { firstRun, installation, PIN, type Run } from './running-application.ts';

/** What the workspace's page shows of the mailbox, and what the person does there. */
function mailWindow(run: Run, provider: MailProvider) {
  const { port, ...asPage } = run.asPage();
  const page = new WebSocket(`wss://127.0.0.1:${port}/ws/mailboxes`, asPage);
  onTestFinished(() => page.terminate());
  let shown: Connection | undefined;
  page.on('message', told => {
    const mailboxes: Connection[] = JSON.parse(String(told));
    shown = mailboxes.find(mailbox => mailbox.provider === provider);
  });
  page.on('error', () => {});
  return {
    shows: (expected: Partial<Connection>) => expect.poll(() => shown).toMatchObject(expected),
    async act(act: ConnectionAct) {
      const call = request({ ...run.asPage(), method: 'POST', path: '/ws/mailboxes' });
      const [answer] = await once(call.end(JSON.stringify({ provider, act })), 'response');
      expect(answer.statusCode).toBe(204);
    },
  };
}

test.each(MAIL_PROVIDER_IDS)(
  'a person connects a mailbox at %s, uses it, loses it and disconnects it',
  async provider => {
    const { providers, settings } = await mailProvidersForTest();
    const person = { ...NOA[provider] };
    const { launcher: baseLauncher, told } = talkativePrograms();
    const log: string[] = [];
    const installedLog = createSyncLineKeeper({
      fromChild: LOCAL_BACKEND_CHILD,
      write: line => log.push(line),
    });
    const run = await (await installation()).start({
      baseLauncher,
      partFactories: [
        setup =>
          mailConnectionsPart(setup, {
            createMailPart: given => createMailPart({ ...given, settings }),
          }),
      ],
      openExternal: browserChoosing(person).openExternal,
      log: line => log.push(line),
      processOutput: installedLog.take,
    });
    await firstRun(run);
    const reopened = async () => {
      await run.application.lockNow();
      await run.shows('locked');
      await run.application.unlock(PIN);
      await run.shows(null);
      return mailWindow(run, provider);
    };

    let window = mailWindow(run, provider);
    await window.shows({ state: 'absent', address: null });
    providers.command({ do: 'refuse', route: 'authorize', error: 'consent_required' });
    await window.act('connect');
    await window.shows({ state: 'absent', problem: 'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED' });
    await window.act('connect');
    await window.shows({ state: 'connected', isOpen: true, address: person.email, problem: null });

    window = await reopened();
    await window.shows({ state: 'connected', isOpen: true });
    providers.command({ do: 'end-grants' });
    window = await reopened();
    await window.shows({ state: 'needs-reconnect', isOpen: false });
    await window.act('connect');
    await window.shows({ state: 'connected', isOpen: true });

    await window.act(provider === 'google' ? 'revoke' : 'disconnect');
    await window.shows({ state: 'absent', address: null, problem: null });
    const events = log.filter(line => line.startsWith('part: mail'));
    expect(events).toContainEqual(expect.stringMatching(/renewal-succeeded \w+ ms=\d+$/));
    expect(events.includes('part: mail revoked google')).toBe(provider === 'google');
    // The programs printed all that they were told, which an installed program's log leaves out.
    expect(log).toContain('LOCAL_MAIL_SYNC event=round outcome=ok');
    expect([...told]).toContain(person.email);
    expect([...told].filter(value => log.join('\n').includes(value))).toEqual([]);
  },
);
