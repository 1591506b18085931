/*
 * Takes one mailbox connection through its whole life for each provider, with programs that print
 * what they are told. Commands to the played provider cause the refusal and the ended grants, and
 * the connection window shows their effect. Lines of the application and filtered output of the
 * programs meet in one log, so the closing checks can look for private values in both at once.
 */
import { expect, test } from 'vitest';
import { createSyncLineKeeper } from '../../../../src/main/local/log/sync-line-keeper.ts';
import { createMailPart } from '../../../../src/main/local/mail/mail-part.ts';
import { mailConnectionsPart } from '../../../../src/main/local/parts/application-parts.ts';
import { LOCAL_BACKEND_CHILD } from '../../../../src/main/local/programs/child-definitions.ts';
import { CONNECTION_PROVIDERS } from '../../../../src/shared/contracts/connection-providers.ts';
import { firstRun, PIN } from '../../../support/first-run.ts';
import { browserChoosing, mailProvidersForTest, NOA } from '../../../support/providers.ts';
import { talkativePrograms } from '../../../support/talkative-programs.ts';
import { connectionWindow } from './connection-window.ts';
import { installation } from './running-application.ts';

test.each(CONNECTION_PROVIDERS)(
  'a person connects a mailbox at %s, uses it, loses it and disconnects it',
  async provider => {
    const { providers, settings } = await mailProvidersForTest();
    // A copy, so that this run has its own person to hand to the played browser.
    const person = { ...NOA[provider] };
    const { launcher: baseLauncher, told } = talkativePrograms();
    const log: string[] = [];
    // Program output passes through this keeper before it reaches the shared log, while the
    // application's own lines go there directly.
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
    // Locks, unlocks and gives back a new window, because the old one is tied to the socket and
    // port it was opened with.
    const reopened = async () => {
      await run.application.lockNow();
      await run.shows('locked');
      await run.application.unlock(PIN);
      await run.shows(null);
      return connectionWindow(run, 'mailboxes', provider);
    };

    let window = connectionWindow(run, 'mailboxes', provider);
    await window.shows({ state: 'absent', address: null });
    // One refusal: the window names the reason, and the next connect succeeds and clears it.
    providers.command({ do: 'refuse', route: 'authorize', error: 'consent_required' });
    await window.act('connect');
    await window.shows({ state: 'absent', problem: 'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED' });
    await window.act('connect');
    await window.shows({ state: 'connected', isOpen: true, address: person.email, problem: null });

    window = await reopened();
    await window.shows({ state: 'connected', isOpen: true });
    providers.command({ do: 'end-grants' });
    // The ended grants show up once the workspace is opened again, so the state is read from the
    // window made after that.
    window = await reopened();
    await window.shows({ state: 'needs-reconnect', isOpen: false });
    await window.act('connect');
    await window.shows({ state: 'connected', isOpen: true });

    await window.act(provider === 'google' ? 'revoke' : 'disconnect');
    await window.shows({ state: 'absent', address: null, problem: null });
    const events = log.filter(line => line.startsWith('part: mail'));
    // The first reopening, with the grants still good, is where a renewal can succeed.
    expect(events).toContainEqual(expect.stringMatching(/renewal-succeeded \w+ ms=\d+$/));
    expect(events.includes('part: mail revoked google')).toBe(provider === 'google');
    // The programs printed all that they were told, which an installed program's log leaves out.
    expect(log).toContain('LOCAL_MAIL_SYNC event=round outcome=ok');
    // Guards the next check: if the programs had been told nothing, a search for leaks would pass
    // without proving anything.
    expect([...told]).toContain(person.email);
    // Searches the whole log for each value told to the programs. Comparing the list of hits with
    // an empty one makes a failure show which values came through.
    expect([...told].filter(value => log.join('\n').includes(value))).toEqual([]);
  },
);
