import { join } from 'node:path';
import { refused } from '../../../shared/coded-error.ts';
import { LOCAL_FILES_CHANNELS } from '../../../shared/contracts/local-shell-contract.ts';
import { guardedAsync } from '../../../shared/guarded.ts';
import { keyedQueue } from '../../../shared/queues.ts';
import type { SessionFetch } from '../../local/session/session-fetch.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { sweepAbandonedTemps } from '../placing/sweep-temps.ts';
import { createFileSaveToComputerJournal } from '../placing/temps-journal.ts';
import { copyDisk } from './copy-disk.ts';
import { createCopyToThisComputer } from './copy-to-this-computer.ts';
import { pageSessionTicketFetch } from './ticket-answers.ts';

const COPY_JOURNAL_FILE = 'copy-to-this-computer-pending.json';

/** How many files leave the workspace's page for the computer at once. */
export function registerCopyToThisComputerIpc(
  { desktop, gate, isTrustedPageSender, clock, log }: PageModuleGround,
  fetch: SessionFetch,
): PageModule {
  const { application, channels } = desktop;
  const { platform } = application;
  const journal = createFileSaveToComputerJournal(
    join(application.folder('userData'), COPY_JOURNAL_FILE),
    line => log(`local-files journal: ${line}`),
  );
  // It takes its list at once, before a copy can add to it.
  void sweepAbandonedTemps({
    platform,
    journal,
    clock,
    warn: line => log(`local-files sweep: ${line}`),
  });
  const copies = createCopyToThisComputer({
    desktop,
    disk: copyDisk,
    fetchTicket: pageSessionTicketFetch(fetch, clock.now),
    unlockedEpoch: gate.pageGateEpoch,
    names: keyedQueue(),
    journal,
    clock,
    log,
  });

  channels.handle(LOCAL_FILES_CHANNELS.copyToThisComputer, async (event, request) => {
    if (isTrustedPageSender(event)) return copies.copy(event.sender, request);
    log('local-files copy ended: write_failed (untrusted sender, before the first file)');
    return refused('write_failed');
  });
  channels.handle(LOCAL_FILES_CHANNELS.openCopied, async (event, path) =>
    isTrustedPageSender(event) ? copies.open(event.sender.id, path) : { ok: false },
  );
  channels.on(LOCAL_FILES_CHANNELS.cancelCopy, event => {
    if (isTrustedPageSender(event)) copies.cancel(event.sender.id);
  });
  channels.on(LOCAL_FILES_CHANNELS.revealCopied, (event, path) => {
    if (!isTrustedPageSender(event)) return;
    void guardedAsync(log, 'local-files reveal', () => copies.reveal(event.sender.id, path));
  });
  return Object.freeze({ name: 'copies', forget: copies.stopEveryCopy });
}
