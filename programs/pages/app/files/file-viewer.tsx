import type { ComponentChildren, TargetedEvent } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { shownAs } from '../../../shared/shown-files.ts';
import { Acts } from '../desk/acts.tsx';
import { useKeptKeyboard } from '../desk/kept-keyboard.ts';
import { tell } from '../desk/notices.tsx';
import { onwards } from '../desk/onwards.ts';
import { useRoomKeys } from '../desk/room-keys.ts';
import { SIGNS, Tool } from '../desk/tool.tsx';
import { print, printFrame, printText } from '../paper/printed.tsx';
import { kelvora } from '../program.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { isCommand } from '../typing/pressed.ts';
import { useChanges } from '../use-changes.ts';
import { language, texts } from '../words.ts';
import { FileName } from './file-name.tsx';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { LongText } from './long-text.tsx';
import { openFile } from './open-file.ts';
import { ShownPicture } from './shown-picture.tsx';
import { shownText } from './shown-text.ts';
import { firstRows, isTable, rowsOf, TableRows } from './table-text.tsx';

interface FileViewerProps {
  readonly file: KeptFile;
  readonly files: KeptFiles;
  /** Where it stood when it was open before, in seconds: it waits there until it is played. */
  readonly from: number | undefined;
  readonly saveCopy: () => void;
  /** To the one before or after it; absent where there is none. */
  readonly back?: (() => void) | undefined;
  readonly next?: (() => void) | undefined;
  readonly close: () => void;
  /** What is told below it. */
  readonly children: ComponentChildren;
}

/** A file as the engine shows it, inside the room and nowhere else. */
export function FileViewer({
  file,
  files,
  from,
  saveCopy,
  back,
  next,
  close,
  children,
}: FileViewerProps) {
  const viewer = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    // One that is there again after a lock may lie beside the text in which the person writes.
    if (!viewer.current?.closest('.front')) return;
    const used = viewer.current.querySelector<HTMLElement>(
      'audio, video, iframe, .shown-picture button',
    );
    (used ?? viewer.current).focus();
  }, []);
  // By the engine's own button above it.
  useEffect(() => kelvora?.onShortcut(name => name === 'save' && saveCopy()), []);
  /** What is said in its place where there is nothing of it to show, or to print. */
  const [instead, sayInstead] = useState<ComponentChildren>();
  const status = useRef<HTMLParagraphElement>(null);
  useKeptKeyboard(status, instead);
  // What tells of a copy goes with the button that closes it.
  useChanges(files.tasks.onChange);
  useKeptKeyboard(viewer, files.tasks.all().length);
  const print = () => printShown(viewer.current);
  useRoomKeys(viewer, { p: print });
  const { as } = shownAs(file.name);
  const isText = as === 'pdf' || as === 'text';
  const isPrintable = !instead && (isText || as === 'picture');
  const printing = isPrintable ? [{ name: texts.print, act: print }] : [];
  const hear = (event: KeyboardEvent) => {
    // The search that has this key elsewhere knows files by their names alone.
    if (isText && isCommand(event, 'f')) {
      event.preventDefault();
      tell(texts.noFindInside);
    }
    const isToRight = viewer.current && onwards(viewer.current) === 1;
    const [left, right] = isToRight ? [back, next] : [next, back];
    const beside = as === 'picture' && { ArrowLeft: left, ArrowRight: right };
    const act = { Escape: close, PageUp: back, PageDown: next, ...beside }[event.key];
    // Whoever reads a long text, or an enlarged picture, goes through it with the same keys.
    if (!act || (event.key !== 'Escape' && isLong(event.target))) return;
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
      {instead ? (
        <p ref={status} role="status" tabIndex={-1}>
          {instead}
        </p>
      ) : (
        <Content {...{ file, files, from, sayInstead }} />
      )}
      {children}
    </section>
  );
}

/** The engine draws no wider one small enough for a sheet. */
const MOST_WIDTH = 1_000;

function printShown(viewer: HTMLElement | null) {
  const shown = viewer?.querySelector('img, iframe, pre');
  if (shown instanceof HTMLImageElement) print({ picture: shown.src });
  if (shown instanceof HTMLIFrameElement) printFrame(shown);
  if (!(shown instanceof HTMLPreElement)) return;
  const table = shown.querySelector('table');
  if (table === null) return printText(shown.textContent);
  // What is said below it belongs on paper too.
  const rows = [...shown.querySelectorAll('tr, p')];
  print({
    rows: rows.map(row => [...row.childNodes].map(({ textContent }) => textContent ?? '')),
    isWide: table.offsetWidth > MOST_WIDTH,
  });
}

function isLong(target: EventTarget | null): boolean {
  const read = target instanceof Element && target.closest('pre, .shown-picture');
  if (!read) return false;
  return read.scrollHeight > read.clientHeight || read.scrollWidth > read.clientWidth;
}

type Played = TargetedEvent<HTMLMediaElement>;

const player = (id: string, from: number | undefined) => ({
  controls: true,
  autoplay: from === undefined,
  // A copy on the computer is saved from the tools above.
  controlsList: 'nodownload',
  onLoadedMetadata: ({ currentTarget }: Played) => begin(currentTarget, from),
  onTimeUpdate: ({ currentTarget }: Played) => openFile.playedTo(id, currentTarget.currentTime),
});

/** A recording does not say how long it is: until its end was once reached nobody can look for a place in it. */
function begin(media: HTMLMediaElement, from: number | undefined) {
  if (media.duration !== Number.POSITIVE_INFINITY) {
    if (from) media.currentTime = from;
    return;
  }
  media.addEventListener(
    'seeked',
    () => {
      media.currentTime = from ?? 0;
      if (from === undefined) void media.play();
    },
    { once: true },
  );
  media.currentTime = Number.MAX_SAFE_INTEGER;
}

interface ContentProps extends Pick<FileViewerProps, 'file' | 'files' | 'from'> {
  readonly sayInstead: (words: ComponentChildren) => void;
}

function Content({ file, files, from, sayInstead }: ContentProps) {
  // Another one, as for a recording that grows, would begin it anew.
  const [address] = useState(() => files.addressOf(file));
  const shown = { src: address, onError: () => sayInstead(texts.notShown) };
  switch (shownAs(file.name).as) {
    case 'picture':
      return <ShownPicture {...shown} name={file.name} />;
    case 'pdf':
      return <iframe src={address} title={file.name} />;
    case 'sound':
      return <audio {...shown} {...player(file.id, from)} />;
    case 'film':
      return (
        <video
          {...shown}
          {...player(file.id, from)}
          onLoadedMetadata={({ currentTarget }) => {
            if (!isHeardAlone(currentTarget, file)) return begin(currentTarget, from);
            const sound = <audio {...shown} {...player(file.id, from)} />;
            sayInstead([texts.notShown, sound]);
          }}
        />
      );
    case 'text':
      return <TextContent {...{ file, files, sayInstead }} />;
  }
}

/** The engine has no word for a film of which it knows the sound alone. A recorded voice is a WebM file too. */
const isHeardAlone = ({ videoWidth }: HTMLVideoElement, { name }: KeptFile) =>
  videoWidth === 0 && !/\.webm$/i.test(name);

function TextContent({ file, files, sayInstead }: Omit<ContentProps, 'from'>) {
  const [shown, setShown] = useState<ComponentChildren>();
  const [isWhole, setWhole] = useState(true);
  useEffect(() => {
    files.readPart(file.id).then(
      beginning => {
        const read = shownText(beginning, language);
        if (!read?.trim()) return sayInstead(read === null ? texts.notShown : texts.emptyFile);
        const rows = isTable(file.name) ? rowsOf(read) : [];
        const first = firstRows(rows);
        setShown(first.length > 0 ? <TableRows rows={first} /> : read);
        setWhole(beginning.length >= file.size && first.length === rows.length);
      },
      () => sayInstead(texts.notShown),
    );
  }, []);
  const reader = useRef<HTMLPreElement>(null);
  // Whoever has just opened it goes through it by the keyboard at once.
  useLayoutEffect(() => {
    if (document.activeElement === reader.current?.parentElement) reader.current?.focus();
  }, [shown]);
  if (shown === undefined) return null;
  const direction = typeof shown === 'string' ? ownDirection(shown) : ({ dir: 'auto' } as const);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can move it
    <pre ref={reader} {...direction} tabIndex={0}>
      {typeof shown === 'string' ? (
        // Copies and prints have the note below the text in a line of its own.
        <LongText text={isWhole ? shown : `${shown}\n`} />
      ) : (
        shown
      )}
      {!isWhole && <p dir="auto">{texts.onlyBeginning}</p>}
    </pre>
  );
}
