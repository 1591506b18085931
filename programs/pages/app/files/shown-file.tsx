import type { ComponentChildren, TargetedEvent } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { systemClock, within } from '../../../../src/shared/timers.ts';
import { shownAs } from '../../../shared/shown-files.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { language, texts } from '../words.ts';
import { report } from './file-page-reports.ts';
import { LongText } from './long-text.tsx';
import { ShownPicture } from './shown-picture.tsx';
import { shownText } from './shown-text.ts';
import { firstRows, isTable, rowsOf, TableRows } from './table-text.tsx';

export interface ShownFileProps {
  readonly name: string;
  /** The URL from which Chromium loads the file. */
  readonly address: string;
  /** Reads the beginning of the file. */
  readonly read: () => Promise<Uint8Array>;
  /** The size of the whole file, in bytes. */
  readonly size: number;
  /**
   * Position in seconds at which a video or sound is paused at first. If undefined, it plays from
   * the start.
   */
  readonly from: number | undefined;
}

/** The content of a file, which fills the page. */
export function ShownFile(file: ShownFileProps) {
  const { name, address, from } = file;
  const [isHeardAlone, setHeardAlone] = useState(false);
  const shown = { src: address, onError: () => report('notShown') };
  const { as } = shownAs(name);
  // Focuses the content, so that the keys work as soon as this page has the focus. `TextContent`
  // does this itself when the text has loaded.
  useLayoutEffect(() => {
    document.querySelector<HTMLElement>('audio, video, iframe, .shown-picture button')?.focus();
  }, []);
  if (as === 'picture') return <ShownPicture {...shown} name={name} onLoad={giveUpIfSlow} />;
  if (as === 'pdf') return <PdfFile {...file} />;
  if (as === 'text') return <TextContent {...file} />;
  const sound = <audio {...shown} {...player(from)} />;
  if (as === 'sound') return sound;
  if (isHeardAlone)
    return (
      <p role="status">
        {texts.notShown}
        {sound}
      </p>
    );
  return (
    <video
      {...shown}
      {...player(from)}
      onLoadedMetadata={({ currentTarget }) => {
        if (hasNoPicture(currentTarget, name)) setHeardAlone(true);
        else goToStart(currentTarget, from);
      }}
    />
  );
}

/** Time limit for decoding a picture. Most pictures need less than 0.1 s. */
const MAX_DECODING_MS = 15_000;

/**
 * Reports that the picture can't be shown if decoding it takes too long. Some pictures of a few
 * kilobytes take minutes. This page still responds then, but shows nothing.
 */
async function giveUpIfSlow({ currentTarget: picture }: TargetedEvent<HTMLImageElement>) {
  const decoding = picture.decode().catch(() => {});
  // The time limit starts again if this page was hidden, because Chromium decodes nothing then.
  let wasHidden = true;
  while (wasHidden) {
    wasHidden = document.hidden;
    const noteHidden = () => {
      wasHidden = true;
    };
    document.addEventListener('visibilitychange', noteHidden);
    const { end } = await within(decoding, MAX_DECODING_MS, { clock: systemClock });
    document.removeEventListener('visibilitychange', noteHidden);
    if (end === 'done') return;
  }
  report('notShown');
}

const PDF_VIEWER = 'chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai';
const PING_MS = 5_000;
const MAX_MISSED_PINGS = 4;

/**
 * Shows a PDF file, and reports if Chromium's PDF viewer hangs or has crashed. The viewer runs in
 * processes of its own, so this page still responds then.
 */
function PdfFile({ address, name }: ShownFileProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(() => {
    let missed = 0;
    const timer = setInterval(() => {
      if (missed === MAX_MISSED_PINGS) report('notShown');
      missed += 1;
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        missed = 0;
      };
      // Answered by `pdf_viewer.js`.
      frame.current?.contentWindow?.[0]?.postMessage('ping', PDF_VIEWER, [port2]);
    }, PING_MS);
    return () => clearInterval(timer);
  }, []);
  return <iframe ref={frame} src={address} title={name} />;
}

type Played = TargetedEvent<HTMLMediaElement>;

const player = (from: number | undefined) => ({
  controls: true,
  autoplay: from === undefined,
  // Hides the player's download button, because the workspace's page has a button for this.
  controlsList: 'nodownload',
  onLoadedMetadata: ({ currentTarget }: Played) => goToStart(currentTarget, from),
  onTimeUpdate: ({ currentTarget }: Played) => reportPosition(currentTarget.currentTime),
});

/**
 * The position is reported in steps of this length. So a video that is opened again repeats at most
 * this much.
 */
const STEP_SECONDS = 5;
let reportedAt = 0;

function reportPosition(seconds: number) {
  if (Math.abs(seconds - reportedAt) < STEP_SECONDS) return;
  reportedAt = Math.floor(seconds);
  report(`at-${reportedAt}`);
}

/**
 * Moves to the position `from`. If a recording doesn't contain its length, goes to the end first,
 * so that Chromium finds out the length.
 */
function goToStart(media: HTMLMediaElement, from: number | undefined) {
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

/**
 * Returns whether Chromium can play only the sound of a video, for which it reports no error. WebM
 * files don't count, because recordings of a voice have this format too.
 */
const hasNoPicture = ({ videoWidth }: HTMLVideoElement, name: string) =>
  videoWidth === 0 && !/\.webm$/i.test(name);

function TextContent({ name, size, read }: ShownFileProps) {
  const [shown, setShown] = useState<ComponentChildren>();
  const [isWhole, setWhole] = useState(true);
  useEffect(() => {
    read().then(
      beginning => {
        const text = shownText(beginning, language);
        if (!text?.trim()) return report(text === null ? 'notShown' : 'emptyFile');
        const rows = isTable(name) ? rowsOf(text) : [];
        const first = firstRows(rows);
        setShown(first.length > 0 ? <TableRows rows={first} /> : text);
        setWhole(beginning.length >= size && first.length === rows.length);
      },
      () => report('notShown'),
    );
  }, []);
  const reader = useRef<HTMLPreElement>(null);
  // The keyboard scrolls the text as soon as it is there.
  useLayoutEffect(() => reader.current?.focus(), [shown]);
  if (shown === undefined) return null;
  const direction = typeof shown === 'string' ? ownDirection(shown) : ({ dir: 'auto' } as const);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll it
    <pre ref={reader} {...direction} tabIndex={0}>
      {typeof shown === 'string' ? (
        // The line end separates the text from the note below it if both are copied or printed.
        <LongText text={isWhole ? shown : `${shown}\n`} />
      ) : (
        shown
      )}
      {!isWhole && <p dir="auto">{texts.onlyBeginning}</p>}
    </pre>
  );
}
