/*
 * Sets up what one window works with and hands out the contents of its rooms. The workspace
 * connection comes first; typing, notes, tasks and kept files are built on it, and scanning, radio
 * and copies to the computer are added where the program offers them. Later stores take earlier
 * ones as arguments, so typing has to stand before notes, and tasks before kept files and scans.
 * Listeners on the whole page are registered along the way, which makes this a call for once per
 * page.
 */
import type { VNode } from 'preact';
import { dropStrayPresses } from '../../../src/shared/second-press.ts';
import { systemClock } from '../../../src/shared/timers.ts';
import { ConnectionsWindow } from './connections/connections-window.tsx';
import { shownConnections } from './connections/shown-connections.ts';
import type { Desk, Room } from './desk/desk.ts';
import { copiesToComputer } from './files/copies.ts';
import { refuseDroppedFiles } from './files/dropped-files.ts';
import { FilesWindow } from './files/files-window.tsx';
import { keptFiles } from './files/kept-files.ts';
import { tellDownloaded } from './files/save-copy.ts';
import { addAndTell } from './files/tell-kept.ts';
import { deletedNotes } from './notes/deleted-notes.ts';
import { notesDesk } from './notes/notes-desk.ts';
import { NotesWindow } from './notes/notes-window.tsx';
import { unkeptNotes } from './notes/unkept-notes.ts';
import { textActs } from './paper/text-acts.ts';
import { kelvora, kelvoraLocal } from './program.ts';
import { localNames } from './radio/local-names.ts';
import type { Player } from './radio/player.ts';
import { RadioWindow } from './radio/radio-window.tsx';
import { openStations } from './radio/stations.ts';
import type { Recorder } from './recording/recorder.ts';
import { RecordingWindow } from './recording/recording-window.tsx';
import { ScanWindow } from './scan/scan-window.tsx';
import { openScans } from './scan/scans.ts';
import { openTasks } from './tasks/tasks.ts';
import { keptTyping } from './typing/kept-typing.ts';
import { selectReadTextAlone } from './typing/select-all.ts';
import { undoInField } from './typing/undo-in-field.ts';
import { language, momentInName, texts } from './words.ts';
import { workspace } from './workspace.ts';

export type Rooms = ReturnType<typeof openRooms>;
/**
 * Undefined stands for a room that cannot be had here, such as scanning without the program's
 * scanner.
 */
export type RoomContent = Readonly<Record<Exclude<Room, 'browser'>, VNode | undefined>>;

/** What the workspace's page has once for all its windows. */
interface RoomPorts {
  readonly desk: Desk;
  readonly recorder: Recorder;
  /**
   * Without a player the radio room stays undefined, even where stations could be opened.
   */
  readonly player: Player | undefined;
}

/** What the person works on in one window, as the workspace holds it. */
export function openRooms() {
  const clock = systemClock;
  // Two members are renamed because the stores built on them below take the names kept and tasks.
  // Whatever is not picked out by name gathers in connections, from which the mailboxes and drives
  // are read. The sign-in page replaces this one in the history, so going back does not lead here
  // again.
  const {
    session,
    keepNote,
    readNotes,
    findNotes,
    followNotes,
    files,
    kept: listed,
    tasks: listedTasks,
    askCopyTickets: askTickets,
    ...connections
  } = workspace(clock, () => location.replace('/sign-in'));
  const typing = keptTyping({ files, others: new BroadcastChannel('typing'), clock });
  const notes = notesDesk({
    keep: keepNote,
    read: readNotes,
    unkept: unkeptNotes(sessionStorage),
    deleted: deletedNotes({
      storage: sessionStorage,
      others: new BroadcastChannel('deleted-notes'),
      files,
      clock,
    }),
    typing,
    clock,
  });
  const tasks = openTasks({ listed: listedTasks, locks: navigator.locks, clock });
  const kept = keptFiles({ files, listed, tasks, clock });
  const mailboxes = shownConnections(connections.mailboxes);
  const drives = shownConnections(connections.drives);

  // Worked out at each call: the task carries the moment at which the scan began, the file the
  // moment at which its PDF arrived.
  const scanName = () => `${texts.scanNow} ${momentInName(clock.now())}.pdf`;
  // In a plain browser there is no program, and the empty object leaves both undefined, so scans
  // is undefined too.
  const { scanner, platform } = kelvora ?? {};
  const scans =
    scanner &&
    platform &&
    openScans({
      scanner: {
        ...scanner,
        // While the scanner works, the scan is listed as a task, since it would be lost with the
        // page. The task ends on failure as well, because during closes it in a finally block.
        scan: options => tasks.during('adding', [scanName()], () => scanner.scan(options)),
      },
      platform,
      // By now the scan's own task has ended; tasks.settled waits one more turn so that keeping
      // the PDF can begin as the next one.
      keep: pdf => addAndTell(kept, scanName(), pdf),
    });
  const names = localNames(language);
  const stations = kelvora && openStations({ radio: kelvora.radio, names, clock });
  const copies =
    kelvoraLocal && copiesToComputer({ program: kelvoraLocal.files, askTickets, tasks });
  const offers = kelvoraLocal?.offers;

  const actsFor = (text: string) => textActs(text, kept);

  // What was typed last is kept even when the window closes at once.
  addEventListener('pagehide', () => void notes.flush());
  // A hidden page can be ended without any further event, so hiding is already a moment to save.
  document.addEventListener('visibilitychange', () => document.hidden && void notes.flush());
  kelvora?.onFileDownloaded(tellDownloaded);
  refuseDroppedFiles();
  undoInField(typing, clock);
  selectReadTextAlone();
  dropStrayPresses();
  followNotes(notes);

  return Object.freeze({
    ...{ notes, findNotes, files, kept, copies, tasks, mailboxes },
    /** Made once: a window that is moved does not draw its content anew. */
    content: ({ desk, recorder, player }: RoomPorts): RoomContent => ({
      notes: <NotesWindow notes={notes} session={session} actsFor={actsFor} />,
      files: <FilesWindow files={kept} {...{ copies, desk }} />,
      recording: <RecordingWindow recorder={recorder} />,
      scan: scans && <ScanWindow scans={scans} />,
      radio: stations && player && (
        <RadioWindow stations={stations} player={player} names={names} />
      ),
      connections: <ConnectionsWindow mailboxes={mailboxes} drives={drives} offers={offers} />,
    }),
  });
}
