import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { systemClock } from '../../../../src/shared/timers.ts';
import { shownAs } from '../../../shared/shown-files.ts';
import { forgetLastField } from '../browser/page/view-keyboard.ts';
import { Acts } from '../desk/acts.tsx';
import { useCover } from '../desk/covers.ts';
import type { Desk } from '../desk/desk.ts';
import { useKeptKeyboard } from '../desk/kept-keyboard.ts';
import { tell } from '../desk/notices.tsx';
import { onwards } from '../desk/onwards.ts';
import { useRoomKeys } from '../desk/room-keys.ts';
import { SIGNS, Tool } from '../desk/tool.tsx';
import { kelvora } from '../program.ts';
import { isCommand } from '../typing/pressed.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import { BoxedFile } from './boxed-file.tsx';
import { FileName } from './file-name.tsx';
import type { FilePageReport } from './file-page-reports.ts';
import { openFileView } from './file-view.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { openFile } from './open-file.ts';

interface FileViewerProps {
  readonly file: KeptFile;
  readonly files: KeptFiles;
  readonly desk: Desk;
  /**
   * Position in seconds at which a video or sound is paused at first. If undefined, it plays from
   * the start.
   */
  readonly from: number | undefined;
  /** True while the user drags files over the app and could drop them there. */
  readonly takesFiles: boolean;
  readonly saveCopy: () => void;
  /** Shows the file before or after this one; absent where there is none. */
  readonly back?: (() => void) | undefined;
  readonly next?: (() => void) | undefined;
  readonly close: () => void;
  /** Messages below the file. */
  readonly children: ComponentChildren;
}

/** Shows one file, in a view above the Files app, with the tools for it. */
export function FileViewer({
  file,
  files,
  desk,
  from,
  takesFiles,
  saveCopy,
  back,
  next,
  close,
  children,
}: FileViewerProps) {
  const viewer = useRef<HTMLElement>(null);
  /** The message that is shown instead of the file. */
  const [problem, setProblem] = useState<'notShown' | 'emptyFile' | null>(
    kelvora ? null : 'notShown',
  );
  const [view] = useState(
    () =>
      kelvora &&
      openFileView({
        ...{ program: kelvora, file, from, onReport, onPress },
        onFocus: () => {
          if (desk.front()?.room !== 'files') desk.open('files');
          forgetLastField();
        },
      }),
  );
  // `useEffect` would run too late if the user closes the file immediately, and the view would stay
  // open.
  useLayoutEffect(() => view?.close, []);
  useLayoutEffect(() => {
    // Doesn't take the focus from another app, which may be in front after a lock.
    if (viewer.current?.closest('.front')) focusFile();
  }, []);
  // Called when the user presses the save button of the PDF viewer.
  useEffect(() => kelvora?.onShortcut(name => name === 'save' && saveCopy()), []);
  const [isBelowFiles, setBelowFiles] = useState(false);
  useEffect(() => {
    if (!isBelowFiles || takesFiles) return;
    return systemClock.after(DRAG_ENDS_MS, () => setBelowFiles(false));
  }, [isBelowFiles, takesFiles]);
  const status = useRef<HTMLParagraphElement>(null);
  useKeptKeyboard(status, problem);
  // If the button in a message about a copy has the focus, and the message disappears, the viewer
  // gets the focus.
  useChanges(files.tasks.onChange);
  useKeptKeyboard(viewer, files.tasks.all().length);
  const { as } = shownAs(file.name);
  const isText = as === 'pdf' || as === 'text';
  const isPrintable = problem === null && (isText || as === 'picture');
  const print = () => {
    if (isPrintable) view?.print();
  };
  const printing = isPrintable ? [{ name: texts.print, act: print }] : [];
  useRoomKeys(viewer, { p: print });

  function focusFile() {
    const box = viewer.current?.querySelector<HTMLElement>('.view-box');
    (box ?? viewer.current)?.focus();
  }

  function focusTools() {
    const tools = viewer.current?.querySelectorAll<HTMLElement>('.tools button:not(:disabled)');
    [...(tools ?? [])].at(-1)?.focus();
  }

  function onReport(report: Exclude<FilePageReport, 'escape'>) {
    if (report === 'notShown' || report === 'emptyFile') {
      setProblem(report);
      view?.close();
    } else if (report === 'filesAbove') setBelowFiles(true);
    else if (report === 'larger') onPress({ key: '+', ctrlKey: true });
    else if (report === 'smaller') onPress({ key: '-', ctrlKey: true });
    else if (report === 'normalSize') onPress({ key: '0', ctrlKey: true });
    else openFile.playedTo(file.id, Number(report.slice('at-'.length)));
  }

  /**
   * Repeats a key press from the view in this page, so that this app or the workspace can handle
   * it.
   */
  function onPress(press: KeyboardEventInit) {
    // If this viewer has just been closed, the viewer of the next file gets the key press.
    const here = viewer.current ?? document.querySelector('.file-viewer') ?? document.activeElement;
    here?.dispatchEvent(
      new KeyboardEvent('keydown', { ...press, bubbles: true, cancelable: true }),
    );
  }

  const hear = (event: KeyboardEvent) => {
    // Doesn't open the search as in other apps, because it only finds files by their names.
    if (isText && isCommand(event, 'f')) {
      event.preventDefault();
      tell(texts.noFindInside);
    }
    // Only reached if the key was pressed in the view. If it is pressed in this page, the main side
    // intercepts it and sends the shortcut "print".
    if (isCommand(event, 'p', { shift: true })) print();
    const isToRight = viewer.current && onwards(viewer.current) === 1;
    const [left, right] = isToRight ? [back, next] : [next, back];
    const beside = as === 'picture' && { ArrowLeft: left, ArrowRight: right };
    const act = { Escape: close, PageUp: back, PageDown: next, ...beside }[event.key];
    // The view of a PDF file also reports the keys with which the user scrolls in it. They must not
    // open another file.
    const isReading = as === 'pdf' && !event.isTrusted && event.key !== 'Escape';
    if (!act || isReading) return;
    event.preventDefault();
    act();
  };
  return (
    <section
      ref={viewer}
      class="file-viewer"
      tabIndex={-1}
      data-first
      aria-label={file.name}
      onKeyDown={hear}
    >
      <div class="tools">
        <Tool name={texts.backToFiles} act={close} drawn="M13 8H3m4.5-4.5L3 8l4.5 4.5" turns />
        <h2>
          <FileName name={file.name} />
        </h2>
        <Acts acts={[...printing, { name: texts.saveCopy, act: saveCopy }]} look="link" />
        <Tool name={texts.previous} isOff={!back} act={() => back?.()} drawn={SIGNS.up} />
        <Tool name={texts.next} isOff={!next} act={() => next?.()} drawn={SIGNS.down} />
      </div>
      {view && problem === null ? (
        <>
          <BoxedFile {...{ desk, view, focusTools }} />
          {isBelowFiles && <HiddenViews />}
        </>
      ) : (
        <p ref={status} role="status" tabIndex={-1}>
          {texts[problem ?? 'notShown']}
        </p>
      )}
      {children}
    </section>
  );
}

/** The view is hidden while the user drags files over it, and for this time afterwards. */
const DRAG_ENDS_MS = 500;

/**
 * Hides all views while this component exists, so that the workspace's page gets the files that the
 * user drops there.
 */
function HiddenViews() {
  useCover();
  return null;
}
