import { render } from 'preact';
import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { letFocusBeHeard } from '../../../src/shared/heard-focus.ts';
import { onSizeWanted } from '../../../src/shared/page-sizes.ts';
import { singleFlight } from '../../../src/shared/queues.ts';
import { systemClock, wait } from '../../../src/shared/timers.ts';
import { followEndedPages } from './browser/tabs/ended-pages.ts';
import { programTabs } from './browser/tabs/program-tabs.ts';
import type { Tabs } from './browser/tabs/tabs.ts';
import { openDesk } from './desk/desk.ts';
import { DeskWindows, deskSize } from './desk/desk-windows.tsx';
import { tell } from './desk/notices.tsx';
import { ask, Questions, withdrawQuestion } from './desk/question.tsx';
import { followTitleBarKeys } from './desk/title-bar-keys.ts';
import { lastWritten } from './desk/written.ts';
import { FindWindow, followFindKeys } from './find/find-window.tsx';
import { PanelBar } from './panels/panel-bar.tsx';
import {
  idOf,
  PANEL_PLACES,
  type PanelPlace,
  sentTabs,
  stoodBefore,
  windowBack,
} from './panels/panel-places.ts';
import { PresentedNote } from './panels/presented-note.tsx';
import { tellStanding } from './panels/standing.ts';
import { kelvora } from './program.ts';
import { remotePlayer } from './radio/shared-player.ts';
import { remoteRecorder } from './recording/shared-recorder.ts';
import { openRooms, type Rooms } from './rooms.tsx';
import { seeSharedTasks } from './tasks/shared-tasks.ts';
import { guardUnsavedWork } from './unsaved-work.ts';
import { texts } from './words.ts';

/** The workspace's page has taken the panel back by then, unless there is none. */
const MOST_FOLDING_MS = 3_000;

const clock = systemClock;

/** A room of the workspace in a window beside the workspace's own. */
async function openPanel({ kind, room }: PanelPlace, program: PageBridge): Promise<void> {
  const meta =
    kind === 'panel' ? (await program.getDetachedWindowMeta())?.panelMeta : stoodBefore(location);
  const stood = windowBack(meta);
  const desk = openDesk({
    storage: sessionStorage,
    size: deskSize,
    first: { ...(stood ?? { room }), fill: 'whole' },
  });
  const tabs = programTabs(program, desk, stood?.tabs?.open[0]?.partition);
  const rooms = openRooms();
  const { notes, findNotes, kept, tasks } = rooms;
  seeSharedTasks(tasks);
  if (stood) lastWritten.bringBack([stood]);
  tellStanding(idOf(stood ?? { room, tabs: null }), desk);
  const only = kind !== 'presented' && (room === 'notes' || room === 'files') && room;
  if (only) followFindKeys(desk);
  followTitleBarKeys(desk);
  letFocusBeHeard();
  // It stays as large as it came: no key would lead back from where the engine's own wheel does.
  onSizeWanted(
    () => 1,
    () => {},
  );
  followEndedPages(tabs);
  const mayClose = guardClose(program, rooms, tabs);
  desk.onChange(() => {
    if (desk.windows().length === 0) program.close();
  });

  const content = rooms.content({ desk, recorder: remoteRecorder(clock), player: remotePlayer() });
  const presented = { ...content, notes: <PresentedNote notes={notes} /> };
  document.body.className = `alone ${kind}`;
  render(
    <>
      <PanelBar
        {...{ kind, room, tabs, program }}
        foldBack={() => void foldBack(program, tabs, rooms, mayClose)}
      />
      <DeskWindows
        {...{ desk, tabs, tasks }}
        content={kind === 'presented' ? presented : content}
      />
      <Questions />
      {only && <FindWindow {...{ desk, notes, findNotes, only }} files={kept} />}
    </>,
    document.body,
  );
}

/** The window closes at once unless there is something to keep, or to ask about. */
function guardClose(program: PageBridge, rooms: Rooms, tabs: Tabs): () => Promise<boolean> {
  const { notes, tasks } = rooms;
  const isDone = () => notes.isKept() && tasks.isDone() && tabs.all().length === 0;
  let isArmed: boolean | undefined;
  // Tasks change with every piece of a file.
  function arm() {
    if (isArmed === !isDone()) return;
    isArmed = !isDone();
    program.setDetachedCloseGuard(isArmed);
  }
  // First: the program hears of new work only from windows that are guarded.
  notes.onChange(arm);
  tasks.onChange(arm);
  // Only the pages themselves know what was written in them.
  tabs.onChange(arm);
  arm();
  const mayGo = guardUnsavedWork({
    ...rooms,
    guard: program,
    idleLock: undefined,
    // The workspace's own page records, and goes on without this window.
    recorder: { state: () => ({ is: 'idle' }), stop: async () => {} },
    tabs,
    ask,
    withdrawQuestion,
    clock,
  });
  // Whoever closes the window twice is asked once.
  const mayClose = singleFlight(mayGo);
  program.onDetachedCloseRequested(async () => {
    // Else the window would close under the question.
    program.rejectDetachedClose();
    if (await mayClose()) program.confirmDetachedClose();
  });
  return mayClose;
}

/** Ends only when nobody took the panel back: it goes on here. */
async function foldBack(
  program: PageBridge,
  tabs: Tabs,
  { notes, tasks }: Rooms,
  mayClose: () => Promise<boolean>,
): Promise<void> {
  // The workspace's page takes back the room, but nothing that still runs in it.
  if (!tasks.isDone() && !(await mayClose())) return;
  await notes.flush();
  // They live on while they change their window.
  const lent = await tabs.lend();
  const sent = lent && sentTabs(lent);
  if (lent && !sent) tell(texts.notDone);
  else {
    program.reattachDetachedWindow(location.href, sent);
    await wait(clock, MOST_FOLDING_MS);
  }
  tabs.takeBack();
}

const place = PANEL_PLACES.get(location.pathname);
if (place && kelvora) void openPanel(place, kelvora);
