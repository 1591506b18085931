/*
 * Takes one drive connection through its whole life in a running application, against played
 * providers: refused, connected, reopened after a lock, broken by ended grants, reconnected and
 * removed. The test acts through the page's own connection window and checks what that window is
 * told. The log is collected from the start and examined at the end for the renewal, the
 * revocation and the absence of the person's address.
 */
import { expect, test, vi } from 'vitest';
import { createFilesPart } from '../../../../src/main/local/cloud-files/files-part.ts';
import { createMailPart } from '../../../../src/main/local/mail/mail-part.ts';
import {
  fileConnectionsPart,
  mailConnectionsPart,
} from '../../../../src/main/local/parts/application-parts.ts';
import { firstRun, PIN } from '../../../support/first-run.ts';
import { browserChoosing, driveProvidersForTest, NOA } from '../../../support/providers.ts';
import { connectionWindow } from './connection-window.ts';
import { installation, type Run } from './running-application.ts';

/**
 * Waits for each screen before going on. A window made earlier holds the socket and port of its
 * own moment, so callers make a new one afterwards.
 */
async function reopen(run: Run) {
  await run.application.lockNow();
  await run.shows('locked');
  await run.application.unlock(PIN);
  await run.shows(null);
}

// The last two columns are what the window must show after the first and the second connect.
// Microsoft has no count of picked files to check; Google goes from 1 to 2.
test.each([
  ['microsoft', {}, {}],
  ['google', { pickedFiles: 1 }, { pickedFiles: 2 }],
] as const)(
  'a person connects a drive at %s, uses it, loses it and disconnects it',
  async (provider, atFirst, afterwards) => {
    const { providers, settings } = await driveProvidersForTest();
    // Kept as one object because the played browser is given it once, and `person.file` is changed
    // later to make the second pick a different file.
    const person: Record<string, string> = { ...NOA[provider], file: 'played-contract' };
    const log: string[] = [];
    const run = await (await installation()).start({
      partFactories: [
        // It tells the backend program what the person and the computer do.
        setup => mailConnectionsPart(setup, { createMailPart }),
        setup =>
          // No document is opened outside here.
          fileConnectionsPart(
            { ...setup, workingCopyRoot: undefined },
            {
              createFilesPart: given => createFilesPart({ ...given, settings }),
              localWorkingCopies: vi.fn(),
            },
          ),
      ],
      openExternal: browserChoosing(person).openExternal,
      log: line => log.push(line),
    });
    await firstRun(run);
    const openWindow = () => connectionWindow(run, 'drives', provider);

    let window = openWindow();
    await window.shows({ state: 'absent', address: null });
    // Refuses one authorization; the connect after it goes through with no further command, and
    // must also clear the problem.
    providers.command({ do: 'refuse', route: 'authorize', error: 'admin_policy_enforced' });
    await window.act('connect');
    await window.shows({ state: 'absent', problem: 'LOCAL_FILES_BLOCKED_BY_ORGANISATION' });
    await window.act('connect');
    const connected = { state: 'connected', isOpen: true, problem: null } as const;
    await window.shows({ ...connected, address: NOA[provider].email, ...atFirst });
    person.file = 'played-minutes';
    // Connecting again while connected is allowed: for Google it adds the newly picked file to the
    // one already there.
    await window.act('connect');
    await window.shows({ ...connected, ...afterwards });

    await reopen(run);
    window = openWindow();
    // The picked files must outlast the lock, so the expected count is still the later one.
    await window.shows({ ...connected, ...afterwards });
    // The workspace learns of the ended grants on reopening, which is why a lock and unlock come
    // before the check.
    providers.command({ do: 'end-grants' });
    await reopen(run);
    window = openWindow();
    await window.shows({ state: 'needs-reconnect', isOpen: false });
    await window.act('connect');
    await window.shows({ ...connected, ...afterwards });

    // The two ways to leave end in the same shown state; the log line checked below tells them
    // apart.
    await window.act(provider === 'google' ? 'revoke' : 'disconnect');
    await window.shows({ state: 'absent', address: null, problem: null });
    const events = log.filter(line => line.startsWith('part: cloud-files'));
    expect(events).toContainEqual(expect.stringMatching(/renewal-succeeded \w+ ms=\d+$/));
    expect(events.includes('part: cloud-files revoked google')).toBe(provider === 'google');
    // The window did show this address, so the check proves that it stayed out of the log.
    expect(log.join('\n')).not.toContain(NOA[provider].email);
  },
);
