/*
 * Starts the workspace's page: it opens the long-lived objects once, connects them and then
 * renders the desk around them. The order follows from what each needs: the desk comes first, then
 * tabs and rooms, then what reaches windows elsewhere, and after that recorder, player and guards.
 * Without the program bridge, tabs, elsewhere, player and size stay undefined, and whatever
 * depends on them is skipped or does nothing. Components get these objects as props and share
 * them, so a change made in one place is seen in the others.
 */
import { render } from 'preact';
import { letFocusBeHeard } from '../../../src/shared/heard-focus.ts';
import { systemClock } from '../../../src/shared/timers.ts';
import { programTabs } from './browser/tabs/program-tabs.ts';
import { offerMailbox } from './connections/offer-mailbox.ts';
import { openDesk } from './desk/desk.ts';
import { DeskWindows, deskSize } from './desk/desk-windows.tsx';
import { pageSize } from './desk/page-size.ts';
import { ask, Questions, withdrawQuestion } from './desk/question.tsx';
import { rememberDesk } from './desk/remembered-desk.ts';
import { TitleBar } from './desk/title-bar.tsx';
import { followTitleBarKeys } from './desk/title-bar-keys.ts';
import { lastWritten } from './desk/written.ts';
import { keepDisplayAwake } from './display-awake.ts';
import { followDownloads } from './files/downloads.ts';
import { showFilesList } from './files/files-window.tsx';
import { addAndTell, tellFullDisk } from './files/tell-kept.ts';
import { FindWindow, followFindKeys } from './find/find-window.tsx';
import { roomsElsewhere } from './panels/elsewhere.ts';
import { ElsewhereMenu } from './panels/elsewhere-menu.tsx';
import { Printed } from './paper/printed.tsx';
import { kelvora, kelvoraLocal } from './program.ts';
import { endWithRoom } from './radio/end-with-room.ts';
import { playStream } from './radio/play-stream.ts';
import { openPlayer } from './radio/player.ts';
import { sharePlayer } from './radio/shared-player.ts';
import { keptRecording } from './recording/kept-recording.ts';
import { openRecorder } from './recording/recorder.ts';
import { shareRecorder } from './recording/shared-recorder.ts';
import { openMicrophone, openScreen } from './recording/streams.ts';
import { openRooms } from './rooms.tsx';
import { ScreenPicker } from './sharing/screen-picker.tsx';
import { followBrokenOff } from './tasks/broken-off.ts';
import { shareTasks } from './tasks/shared-tasks.ts';
import { guardUnsavedWork } from './unsaved-work.ts';

const clock = systemClock;
const desk = openDesk({
  storage: sessionStorage,
  size: deskSize,
  // elsewhere is declared further down, so the desk may call this only after that line has run; a
  // call during openDesk would throw a ReferenceError. Without elsewhere the answer is false:
  // nothing was brought forward.
  bringElsewhere: room => elsewhere?.bringForward(room) ?? false,
});
const tabs = kelvora && programTabs(kelvora, desk);
const rooms = openRooms();
const { notes, findNotes, kept, copies, tasks, mailboxes, files } = rooms;
/**
 * Needs the desk, the tabs and the notes, so it can't be opened before them.
 */
const elsewhere = kelvora && tabs && roomsElsewhere({ program: kelvora, desk, tabs, notes });
/**
 * keepDesk is handed on to the guard of unsaved work below, so this must come before it.
 */
const { keepDesk } = rememberDesk({
  ...{ desk, elsewhere, files, clock },
  browser: kelvora?.managedBrowser,
  written: lastWritten,
});
/**
 * Shared by the notice of a full disk and the follow-up of broken-off tasks, so both lead to the
 * same list.
 */
const showFiles = () => showFilesList(desk);
tellFullDisk(kept, showFiles);
followBrokenOff({
  files: kept,
  showFiles,
  // Does nothing where there are no tabs to download with.
  download: source => tabs?.download(source),
  copies,
});
shareTasks(tasks);
if (kelvora) {
  // Downloads are kept through the same function that tells the person about it, so they don't
  // arrive silently.
  const keep = (name: string, content: Blob) => addAndTell(kept, name, content);
  followDownloads({ program: kelvora, keep, tasks, clock });
}
/**
 * Microphone and screen are passed as functions, so nothing is captured by opening the recorder
 * here.
 */
const recorder = openRecorder({
  open: { voice: openMicrophone, screen: openScreen },
  openSettings: kind => void kelvora?.media.openPrivacySettings(kind),
  begin: keptRecording(kept, clock),
  idleLock: kelvoraLocal?.idleLock,
  clock,
});
shareRecorder(recorder, clock);
/**
 * The network state is passed as a function, because a value read here would soon be out of date.
 */
const player =
  kelvora &&
  openPlayer({ radio: kelvora.radio, playStream, isOnline: () => navigator.onLine, clock });
// The player is tied to its room both on the desk and in a window elsewhere, so it needs both.
if (player && elsewhere) {
  sharePlayer(player);
  endWithRoom(player, desk, elsewhere);
}
if (kelvora && elsewhere) keepDisplayAwake({ program: kelvora, recorder, elsewhere });
const size = kelvora && pageSize(kelvora);
// Not waited for, so an answer that takes long doesn't hold back the first rendering.
if (kelvoraLocal) void offerMailbox(kelvoraLocal.mailAfterSignIn, mailboxes, desk);
if (kelvora && tabs) {
  // The rooms' objects are spread first, so a property named below would win over one of the same
  // name among them. The guard gets the recorder and the tabs too, since work can be under way
  // there as well as in the rooms.
  guardUnsavedWork({
    ...rooms,
    guard: kelvora,
    keepDesk,
    idleLock: kelvoraLocal?.idleLock,
    recorder,
    tabs,
    ask,
    withdrawQuestion,
    clock,
  });
}
followFindKeys(desk);
followTitleBarKeys(desk);
letFocusBeHeard();
// Comes last, so the components find every object already open and connected.
render(
  <>
    <Printed />
    <TitleBar {...{ desk, tabs, elsewhere, recorder, size, tasks }} />
    <DeskWindows
      {...{ desk, tabs, tasks }}
      content={rooms.content({ desk, recorder, player })}
      acts={window =>
        // No other window may scan.
        kelvora && elsewhere && window.room !== 'scan' ? (
          <ElsewhereMenu program={kelvora} elsewhere={elsewhere} window={window} />
        ) : null
      }
    />
    <Questions />
    <FindWindow {...{ desk, notes, findNotes }} files={kept} />
    {kelvora && <ScreenPicker picker={kelvora.displayMediaPicker} />}
  </>,
  document.body,
);
