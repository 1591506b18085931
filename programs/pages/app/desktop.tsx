import { render, type VNode } from 'preact';
import { systemClock } from '../../../src/shared/timers.ts';
import { BrowserWindow } from './browser/browser-window.tsx';
import { ConnectionsWindow, DRIVES, MAILBOXES } from './connections/connections-window.tsx';
import { offerMailbox } from './connections/offer-mailbox.ts';
import { shownConnections } from './connections/shown-connections.ts';
import { openDesk, type Room } from './desk/desk.ts';
import { DeskWindowFrame } from './desk/desk-window.tsx';
import { tell } from './desk/notices.tsx';
import { ask, Questions, withdrawQuestion } from './desk/question.tsx';
import { TitleBar } from './desk/title-bar.tsx';
import { openDraft } from './draft/draft.ts';
import { DraftWindow } from './draft/draft-window.tsx';
import { followDownloads } from './files/downloads.ts';
import { FilesWindow } from './files/files-window.tsx';
import { keptFiles } from './files/kept-files.ts';
import { tellKept } from './files/tell-kept.ts';
import { hearProgram } from './hear-program.ts';
import { notesDesk } from './notes/notes-desk.ts';
import { NotesWindow } from './notes/notes-window.tsx';
import { unkeptNotes } from './notes/unkept-notes.ts';
import { kelvora, kelvoraLocal } from './program.ts';
import { voiceRecorder } from './recording/recorder.ts';
import { RecordingWindow } from './recording/recording-window.tsx';
import { guardUnsavedWork } from './unsaved-work.ts';
import { useChanges } from './use-changes.ts';
import { momentInName, texts } from './words.ts';
import { workspace } from './workspace.ts';

const clock = systemClock;
const {
  session,
  keepNote,
  readNotes,
  followNotes,
  files,
  kept: listed,
  ...connections
} = workspace(clock, () => location.replace('/sign-in'));
const desk = openDesk({
  storage: sessionStorage,
  size: () => ({ width: innerWidth, height: innerHeight }),
});
const notes = notesDesk({
  keep: keepNote,
  read: readNotes,
  unkept: unkeptNotes(sessionStorage),
  clock,
});
const draft = openDraft({
  storage: sessionStorage,
  files,
  notesKept: notes.flush,
  onBack: () => desk.open('draft'),
  clock,
});
const kept = keptFiles({ files, listed, clock });
const downloads = kelvora && followDownloads({ shell: kelvora, keep: kept.add, onKept: tellKept });
const mailboxes = shownConnections(connections.mailboxes);
const drives = shownConnections(connections.drives);
const recorder = voiceRecorder({
  microphone: () => navigator.mediaDevices.getUserMedia({ audio: true }),
  begin: () => kept.begin(`${texts.recording} ${momentInName(clock.now())}.webm`),
  idleLock: kelvoraLocal?.idleLock,
  clock,
});

function keepDraft() {
  notes.write(notes.add(), draft.text());
  draft.discard();
}

async function keepAndTell() {
  keepDraft();
  await notes.flush();
  tell(texts.kept);
}

/** Made once: a window that is moved does not draw its content anew. */
const CONTENT: Readonly<Record<Exclude<Room, 'browser'>, VNode>> = {
  notes: <NotesWindow notes={notes} session={session} />,
  draft: <DraftWindow draft={draft} keep={keepAndTell} />,
  files: <FilesWindow files={kept} downloads={downloads} />,
  recording: <RecordingWindow recorder={recorder} />,
  mail: (
    <ConnectionsWindow kind={MAILBOXES} connections={mailboxes} offers={kelvoraLocal?.offers} />
  ),
  drives: <ConnectionsWindow kind={DRIVES} connections={drives} offers={kelvoraLocal?.offers} />,
};

function Desktop() {
  useChanges(desk.onChange);
  return (
    <>
      <TitleBar desk={desk} />
      <div class="desk">
        {desk.windows().length === 0 && <p class="nothing">{texts.emptyDesk}</p>}
        {desk.windows().map(window =>
          window.room === 'browser' ? (
            kelvora && (
              <BrowserWindow key={window.id} desk={desk} window={window} program={kelvora} />
            )
          ) : (
            <DeskWindowFrame key={window.id} desk={desk} window={window} title={texts[window.room]}>
              {CONTENT[window.room]}
            </DeskWindowFrame>
          ),
        )}
      </div>
      <Questions />
    </>
  );
}

// What was typed last is kept even when the window closes at once.
addEventListener('pagehide', () => void notes.flush());
document.addEventListener('visibilitychange', () => document.hidden && void notes.flush());
followNotes(notes);
if (kelvoraLocal) void offerMailbox(kelvoraLocal.mailAfterSignIn, mailboxes, desk);
if (kelvora) {
  hearProgram(kelvora, desk);
  guardUnsavedWork({
    guard: kelvora,
    idleLock: kelvoraLocal?.idleLock,
    notes,
    draft,
    keepDraft,
    recorder,
    files: kept,
    showDraft: () => desk.open('draft'),
    ask,
    withdrawQuestion,
    clock,
  });
  const { setTaskbarProgress } = kelvora;
  downloads?.onChange(() => setTaskbarProgress(downloads.progress() ?? -1));
}
render(<Desktop />, document.body);
