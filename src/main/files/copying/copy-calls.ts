/*
 * Connects copying to the calls of the workspace's page. It opens the journal of temporary files,
 * starts the sweep of those left over, and creates one copy service that answers for all pages.
 * The page or its id is taken from the call's sender and never from what the page sends along, so
 * that each page reaches only its own copies.
 */
import { join } from 'node:path';
import { KELVORA_LOCAL } from '../../../shared/contracts/page-bridge/local-shell-bridge.ts';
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
  { desktop, gate, clock, log }: PageModuleGround,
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

  const { files } = KELVORA_LOCAL;
  channels.answer(files.copyToThisComputer, ({ sender }, input) => copies.copy(sender, input));
  channels.answer(files.openCopied, ({ sender }, path) => copies.open(sender.id, path));
  channels.answer(files.cancelCopy, ({ sender }) => copies.cancel(sender.id));
  channels.answer(files.revealCopied, ({ sender }, path) => {
    // The page gets no answer to a reveal. The promise is not awaited, so a failure is left to
    // guardedAsync instead of going back through the channel.
    void guardedAsync(log, 'local-files reveal', () => copies.reveal(sender.id, path));
  });
  // One function serves both hooks, and a second call does no harm: a run keeps its first stop
  // reason, a repeated abort has no effect, and the remembered places are already cleared.
  const stop = copies.stopEveryCopy;
  return Object.freeze({ name: 'copies', stopWork: stop, forget: stop });
}
