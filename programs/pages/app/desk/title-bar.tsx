/*
 * Draws the workspace's title bar and the small controls inside it. The workspace menu, the end of
 * a presentation and the window frame appear only when the objects they work on were passed in or
 * exist in the program; the room buttons, notices and find button are drawn regardless. Recording
 * and presentation controls each listen to their own source and read its state again at every
 * change. For the window frame, the bridge is asked once whether it is full screen and then
 * reports changes. A mouse press outside a button has its default action cancelled, so the
 * keyboard focus stays where it was.
 */
import { useEffect, useState } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import type { Tabs } from '../browser/tabs/tabs.ts';
import { openFind } from '../find/find-window.tsx';
import type { Elsewhere } from '../panels/elsewhere.ts';
import { kelvora, kelvoraLocal } from '../program.ts';
import type { Recorder } from '../recording/recorder.ts';
import type { Tasks } from '../tasks/tasks.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import { Act } from './acts.tsx';
import { type Desk, ROOMS } from './desk.ts';
import { isOnButton } from './desk-window.tsx';
import { DRAWN } from './drawn-rooms.ts';
import { Menu, type MenuEntry } from './menu.tsx';
import { Notice } from './notices.tsx';
import { OwnFrame } from './own-frame.tsx';
import type { PageSize } from './page-size.ts';
import { Tool } from './tool.tsx';
import { WorkspaceMenu } from './workspace-menu.tsx';

/** The window's own frame, with what can be opened on the desk. */
export function TitleBar({
  desk,
  tabs,
  elsewhere,
  size,
  recorder,
  tasks,
}: {
  readonly desk: Desk;
  /**
   * Undefined where the page has no program bridge, as are elsewhere and size. The workspace menu
   * needs both tabs and size, so it is left out then.
   */
  readonly tabs: Tabs | undefined;
  readonly elsewhere: Elsewhere | undefined;
  readonly size: PageSize | undefined;
  readonly recorder: Recorder;
  readonly tasks: Tasks;
}) {
  useChanges(desk.onChange);
  // With no window in front this is undefined, which equals no room, so no button is marked as
  // current.
  const front = desk.front()?.room;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whoever moves the window goes on typing where they were
    <header
      class="title-bar"
      onMouseDown={event => isOnButton(event.target) || event.preventDefault()}
    >
      {kelvora && kelvoraLocal && size && tabs && (
        <WorkspaceMenu program={kelvora} local={kelvoraLocal} {...{ size, tabs, tasks }} />
      )}
      <nav aria-label={texts.rooms}>
        {ROOMS.map(room => (
          <button
            key={room}
            type="button"
            title={texts[room]}
            aria-current={room === front}
            // The keyboard stays in the room, also in one that is open already.
            onMouseDown={event => event.preventDefault()}
            onClick={() => desk.open(room)}
          >
            <Icon drawn={DRAWN[room]} size={16} />
            <span>{texts[room]}</span>
          </button>
        ))}
      </nav>
      <Notice />
      {/* What comes and goes takes free space alone: a press on what always stands here never ends it. */}
      {elsewhere && <PresentationEnd elsewhere={elsewhere} />}
      <RecordingEnd recorder={recorder} />
      <Tool
        class="title-act icon-act"
        name={texts.findInAll}
        act={openFind}
        drawn="M5 1.5a3.5 3.5 0 1 1 0 7a3.5 3.5 0 1 1 0-7M7.5 7.5l3 3"
        size={12}
      />
      {kelvora && <WindowFrame program={kelvora} />}
    </header>
  );
}

/** Nobody may forget that all they do is seen, or what they say heard. */
function RecordingEnd({ recorder }: { readonly recorder: Recorder }) {
  // Makes the button come and go with the recorder's state, whoever started or stopped the
  // recording.
  useChanges(recorder.onChange);
  const state = recorder.state();
  return (
    state.is === 'recording' && (
      <Act
        look="title-act lamp"
        name={state.what === 'screen' ? texts.endScreenRecording : texts.endVoiceRecording}
        act={() => void recorder.stop()}
      />
    )
  );
}

/**
 * A component of its own because it calls a hook on elsewhere, which may be undefined in the bar.
 * Hooks can't be called conditionally, but a whole component can be left out.
 */
function PresentationEnd({ elsewhere }: { readonly elsewhere: Elsewhere }) {
  useChanges(elsewhere.onChange);
  return (
    elsewhere.isPresenting() && (
      <Act look="title-act" name={texts.endPresentation} act={elsewhere.endPresentation} />
    )
  );
}

function WindowFrame({ program }: { readonly program: PageBridge }) {
  // Counts as not full screen until the bridge has answered.
  const [fillsScreen, setFillsScreen] = useState(false);
  useEffect(() => {
    // The listener below hears only of changes, so the state at the start has to be asked for. If
    // the question fails, the last known value stays.
    program.isFullScreen().then(setFillsScreen, () => {});
    // What the subscription returns becomes the effect's cleanup, so the listener ends with the
    // component. The empty dependency list means that a different program passed in later would
    // not be followed.
    return program.onFullScreenChange(setFillsScreen);
  }, []);
  return (
    <OwnFrame
      {...{ program, fillsScreen }}
      zoom={fillsScreen ? texts.leaveFullScreen : texts.fullScreen}
      close={texts.closeWorkspace}
    >
      <ArrangeMenu program={program} />
    </OwnFrame>
  );
}

/** Where the window stands on its display, or across several. */
function ArrangeMenu({ program }: { readonly program: PageBridge }) {
  // Starts at one, so the entry for all displays is missing until the metrics have been read. A
  // failed reading keeps the last count.
  const [displays, setDisplays] = useState(1);
  const look = () =>
    program.getWindowSnapMetrics().then(
      ({ displayCount, spanSupport }) => setDisplays(spanSupport ? 1 : displayCount),
      () => {},
    );
  // Returns the act for a menu entry instead of moving the window at once. Positions and sizes are
  // parts of a hundred: snap(50, 50) starts halfway across, takes half the width and the full
  // height, which is the right half.
  const snap = (x: number, width: number) => () =>
    program.snapWindow({ x, y: 0, width, height: 100 });
  // A function, so that a list built after look has answered uses the new count. With displays at
  // 2 a second group holds the entry for all displays; at 1 that group is left out entirely
  // instead of standing there empty.
  const entries = (): readonly (readonly MenuEntry[])[] => [
    [
      { name: texts.leftHalf, act: snap(0, 50) },
      { name: texts.rightHalf, act: snap(50, 50) },
      { name: texts.fillDisplay, act: program.fullscreenThisDisplay },
    ],
    ...(displays > 1 ? [[{ name: texts.allDisplays, act: program.spanAllDisplays }]] : []),
  ];
  return (
    <Menu name={texts.arrange} class="frame-buttons" prepare={look} entries={entries}>
      <Icon drawn="M1.5 2.5h9v7h-9zM6 2.5v7" />
    </Menu>
  );
}
