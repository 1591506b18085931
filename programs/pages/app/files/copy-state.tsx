/*
 * Draws the button that starts a copy and the panel that follows it. Both read the shared
 * `copies`: the button starts a copy there, and the panel picks its content and its acts by the
 * state of the current one. While that state is "asking", or without a copy, the panel stays away.
 */
import {
  type CopyProgress,
  type CopyToThisComputerFailure,
  type CopyToThisComputerResult,
  isOpenableCopy,
} from '../../../../src/shared/contracts/copy-to-this-computer.ts';
import { Acts } from '../desk/acts.tsx';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { kelvora } from '../program.ts';
import { useChanges } from '../use-changes.ts';
import { filled, size, texts } from '../words.ts';
import { type Copies, type Copy, MOST_COPIED } from './copies.ts';
import type { KeptFile } from './kept-files.ts';
import { copyActs, savedAt } from './save-copy.ts';

interface CopyButtonProps {
  readonly copies: Copies;
  readonly files: readonly KeptFile[];
  readonly chosen: ReadonlySet<string>;
  readonly onCopied: (files: readonly KeptFile[]) => void;
}

/** Copies the chosen files; without a choice, all. */
export function CopyButton({ copies, files, chosen, onCopied }: CopyButtonProps) {
  useChanges(copies.onChange);
  // An id in `chosen` whose file is not in `files` is ignored. If none is left, the button copies
  // all, and its label says so.
  const picked = files.filter(({ id }) => chosen.has(id));
  const wanted = picked.length > 0 ? picked : files;
  const copy = async () => {
    if (wanted.length > MOST_COPIED)
      return tell(filled(texts.tooManyToCopy, { count: MOST_COPIED }));
    // `onCopied` gets the files as they were when the button was pressed, even if the list has
    // changed during the copy.
    if (await copies.copy(wanted)) onCopied(wanted);
  };
  if (files.length === 0) return null;
  return (
    <button type="button" class="plain" disabled={copies.isUnderWay()} onClick={copy}>
      {picked.length > 0 ? filled(texts.copyChosen, { count: picked.length }) : texts.copyAll}
    </button>
  );
}

/** How far the copy is, and where it lies until the person takes note. */
export function CopyState({ copies }: { readonly copies: Copies }) {
  useChanges(copies.onChange);
  const copy = copies.current();
  if (copy === null || copy.state === 'asking') return null;
  return (
    <div class="standing">
      {copy.state === 'running' && <Running progress={copy.progress} />}
      {copy.state === 'ended' && <Ended result={copy.result} />}
      {copy.state === 'saved' && <div role="status">{savedAt(copy.path)}</div>}
      <div class="buttons">
        <Acts acts={actsFor(copy, copies)} look="link" />
      </div>
    </div>
  );
}

/**
 * The acts follow the state: a saved document has its own acts if `kelvora` is there, a running
 * copy can only be stopped, and an ended one can be closed and perhaps shown or opened.
 */
function actsFor(copy: Copy, copies: Copies): readonly MenuEntry[] {
  const close = { name: texts.close, act: copies.dismiss };
  if (copy.state === 'saved') return [...(kelvora ? copyActs(copy.path, kelvora) : []), close];
  if (copy.state !== 'ended') return [{ name: texts.stop, act: copies.cancel }];
  const { result } = copy;
  // With nothing saved, for example when all files were skipped, there is no copy to show.
  // Checking `ok` first also lets the type give access to `location` below.
  if (!result.ok || result.saved === 0) return [close];
  const open = async () => {
    if (!(await copies.open(result.location))) tell(texts.copyNotOpened);
  };
  // Only a single saved file can be opened. One saved and one skipped still counts as single here,
  // although `Ended` then gives the number instead of the name.
  const isOpenable = result.saved === 1 && isOpenableCopy(result.location);
  return [
    ...(isOpenable ? [{ name: texts.openCopy, act: () => void open() }] : []),
    { name: texts.showCopy, act: () => copies.show(result.location) },
    close,
  ];
}

/**
 * The bar goes by bytes, the words by files and bytes. If the files are all empty, `bytesTotal` is
 * 0 and the maximum becomes 1, because a progress element needs one above zero.
 */
function Running({ progress }: { readonly progress: CopyProgress }) {
  const { done, total, bytesDone, bytesTotal } = progress;
  // Takes finished strings, so that the same text serves for counts and for sizes. Its parameters
  // hide the numbers of the same name outside.
  const of = (done: string, total: string) => filled(texts.receivedOf, { done, total });
  return (
    <div>
      {texts.copying}
      <progress aria-label={texts.copying} max={Math.max(1, bytesTotal)} value={bytesDone} />
      <small>
        {of(`${done}`, `${total}`)} · {of(size(bytesDone), size(bytesTotal))}
      </small>
    </div>
  );
}

function Ended({ result }: { readonly result: CopyToThisComputerResult }) {
  // A missing number counts as 0, and 0 gives `false`, which draws nothing. So a failure mentions
  // saved files only if there were some.
  const count = (text: string, number = 0) =>
    number > 0 && <small>{filled(text, { count: number })}</small>;
  if (!result.ok) {
    return (
      <div role="status">
        <span class="problem">{FAILURES[result.code]}</span>
        {count(texts.copied, result.saved)}
      </div>
    );
  }
  // `refused` may be absent; without the default the sum below would be NaN and a single file
  // would never be told by its name.
  const { saved, skipped, blocked, refused = 0, location } = result;
  // Among others it lies in a folder, which has no name to tell of it.
  const isOne = saved === 1 && skipped + blocked + refused === 0;
  return (
    <div role="status">
      {isOne ? savedAt(location) : filled(texts.copied, { count: saved })}
      {count(texts.copySkipped, skipped)}
      {count(texts.copyBlocked, blocked)}
      {count(texts.copyRefused, refused)}
    </div>
  );
}

/**
 * The type demands a text for each failure code, so a new code does not compile until it has one
 * here. Several codes share a text where the person is told the same.
 */
const FAILURES: Readonly<Record<CopyToThisComputerFailure, string>> = {
  cancelled: texts.copyStopped,
  cancelled_partway: texts.copyStopped,
  write_failed: texts.notWritten,
  too_large: texts.tooLargeForDisk,
  disk_full: texts.diskFull,
  location_refused: texts.placeRefused,
  invalid_chosen_name: texts.wrongName,
  invalid_name: texts.wrongName,
  in_use: texts.fileInUse,
  busy: texts.busy,
  locked: texts.copyBrokeOff,
  ticket_refused: texts.copyBrokeOff,
  interrupted: texts.copyBrokeOff,
  invalid_input: texts.notDone,
};
