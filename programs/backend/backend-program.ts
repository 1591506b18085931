/*
 * Puts the workspace's server together from its stores, its connections and the one person's
 * sessions. What earlier runs left behind is dealt with first, then each part is built from those
 * before it, and pages are served last. The sessions are the state that the parts share: an unlock
 * or a lock reaches the others through the listeners registered on them. Mail, drives, statement
 * keys and the account channel all talk to the main side over the one port.
 */
import { join } from 'node:path';
import { UNKEPT_NOTES_MESSAGE } from '../../src/shared/contracts/account-messages.ts';
import { diskReserve } from '../../src/shared/disk-reserve.ts';
import { guardedAsync } from '../../src/shared/guarded.ts';
import { systemClock } from '../../src/shared/timers.ts';
import { engineOf } from '../shared/engine-calls.ts';
import { fileStore, removeUnfinished } from '../shared/files/file-store.ts';
import type { LocalProgram } from '../shared/local-program.ts';
import { serveLoopback } from '../shared/loopback-server.ts';
import { serveAccountChannel } from './account/account-channel.ts';
import { accounts } from './account/accounts.ts';
import { personKeeper } from './account/person.ts';
import { openSessions } from './account/sessions.ts';
import { statementKeys } from './account/statement-keys.ts';
import { driveAsks } from './connections/drives.ts';
import { followedConnections } from './connections/followed-connections.ts';
import { mailboxAsks } from './connections/mailboxes.ts';
import { keepEarlierDraft } from './files/earlier-draft.ts';
import { followedFiles } from './files/kept-files.ts';
import { unfinishedTasks } from './files/unfinished-tasks.ts';
import { shellFiles } from './main-side/shell-files.ts';
import { shellMail } from './main-side/shell-mail.ts';
import { outsideDocuments } from './outside/outside-documents.ts';
import { copyTickets } from './web/copy-tickets.ts';
import { followedNotes } from './web/notes.ts';
import { workspaceWeb } from './web/workspace-web.ts';

/** For what the pages have under way, which is a few names. */
const RESERVE_BYTES = 256 * 1024;

/** The application server of the workspace: its one person, and what its pages ask for. */
export const backendProgram: LocalProgram<
  'fileStorage' | 'sessionSigning',
  'fileStorageRoot' | 'workingCopyRoot' | 'language',
  'engine'
> = {
  name: 'backend',
  secrets: ['fileStorage', 'sessionSigning'],
  settings: ['fileStorageRoot', 'workingCopyRoot', 'language'],
  peers: ['engine'],

  async open({ hop, secrets, settings, peers }, port) {
    const clock = systemClock;
    const { language, fileStorageRoot, workingCopyRoot } = settings;
    const engine = engineOf(peers.engine);
    const person = await personKeeper(engine);
    const sessions = openSessions(person, secrets.sessionSigning, clock);
    const notes = followedNotes(engine, clock, hasSome =>
      port.post({ type: UNKEPT_NOTES_MESSAGE, hasSome }),
    );
    // Comes before this program opens the folder as a store, so nothing of its own can be half
    // written yet.
    await removeUnfinished(fileStorageRoot);
    const files = fileStore(fileStorageRoot, secrets.fileStorage);
    const keptFiles = followedFiles(files);
    // Has to end before a page can send files: content that is not listed yet is what it clears
    // away.
    await guardedAsync(console.error, 'files: the mending', keptFiles.mend);
    // Waits until the notes were handed over, not until the draft is gone: its removal is tried
    // again in the background.
    await guardedAsync(console.error, 'notes: the earlier draft', () =>
      keepEarlierDraft({ files, engine, notes, clock }),
    );
    // Beside the open documents: what broke off on this computer is nothing for a backup.
    const here = fileStore(workingCopyRoot, secrets.fileStorage, { isFlat: true });
    const reserve = diskReserve(join(workingCopyRoot, 'reserve'), RESERVE_BYTES);
    const tasks = unfinishedTasks(here, reserve);
    const { onActivity, onChanged, ask } = shellMail(port, clock);
    const mailboxes = followedConnections({
      asks: mailboxAsks({ ask }),
      onActivity,
      onChanged,
      clock,
    });
    const shell = shellFiles(port, clock);
    // Mailboxes and drives follow the same activity, so a lock or sleep puts both to rest.
    const drives = followedConnections({
      asks: driveAsks(shell, files),
      onActivity,
      // Lets through one kind of notice, after which the list is read again; a cover is handled
      // below.
      onChanged: listener => shell.onNotice(({ kind }) => kind === 'changed' && listener()),
      clock,
    });
    // A cover cancels a sign-in, and the main side's answer says only that it was cancelled.
    // Noting the reason first lets the page show it.
    shell.onNotice(notice => {
      if (notice.kind !== 'workspace-cover') return;
      for (const connections of [mailboxes, drives]) {
        if (notice.state === 'covered') connections.closing();
        // The cover also ends when the workspace is locked, but then the user doesn't see the
        // workspace.
        else if (sessions.isOpen()) connections.workspaceShown();
      }
    });
    const outside = await outsideDocuments({
      shell,
      files,
      keptFiles,
      root: workingCopyRoot,
      records: here,
      isUnlocked: sessions.isOpen,
      clock,
    });
    const tickets = copyTickets(files, clock);
    const { answer, upgrade } = workspaceWeb({
      person,
      sessions,
      notes,
      files,
      keptFiles,
      tasks,
      outside,
      copyTickets: tickets,
      mailboxes,
      drives,
    });

    // These run inside endAll, after isOpen has turned false but before the change is known to be
    // kept.
    sessions.onEnded(notes.drop);
    sessions.onEnded(keptFiles.drop);
    sessions.onEnded(tasks.drop);
    // Told by a new unlock only. A page that returns with a cookie from an earlier run makes
    // isOpen true without this call.
    sessions.onOpened(outside.unlock);
    sessions.onEnded(outside.lock);
    sessions.onEnded(tickets.drop);
    // The message about an interrupted sign-in outlives the lock that caused it; the next unlock
    // marks it as seen, and the lock after that clears it.
    for (const connections of [mailboxes, drives]) {
      sessions.onOpened(connections.workspaceShown);
      sessions.onEnded(connections.lock);
    }
    // Listens only now, so that the first page finds every listener above in place.
    const server = await serveLoopback({ hop, answer, upgrade });
    serveAccountChannel(
      port,
      accounts({ person, sessions, statementKey: statementKeys(port), language, clock }),
    );
    console.log('LOCAL_MAIL_SYNC event=off reason=no-provider-registry');
    return server;
  },
};
