import {
  type CopyProgress,
  type CopyToThisComputerFailure,
  type CopyToThisComputerResult,
  isOpenableCopy,
} from '../../../../src/shared/contracts/copy-to-this-computer.ts';
import { tell } from '../desk/notices.tsx';
import { useChanges } from '../use-changes.ts';
import { filled, size, texts } from '../words.ts';
import { type Copies, MOST_COPIED } from './copies.ts';
import type { KeptFile } from './kept-files.ts';

interface CopyButtonProps {
  readonly copies: Copies;
  readonly files: readonly KeptFile[];
  readonly chosen: ReadonlySet<string>;
}

/** Copies the chosen files; without a choice, all. */
export function CopyButton({ copies, files, chosen }: CopyButtonProps) {
  useChanges(copies.onChange);
  const picked = files.filter(({ id }) => chosen.has(id));
  const wanted = picked.length > 0 ? picked : files;
  const copy = () => {
    if (wanted.length <= MOST_COPIED) void copies.copy(wanted);
    else tell(filled(texts.tooManyToCopy, { count: `${MOST_COPIED}` }));
  };
  if (files.length === 0) return null;
  return (
    <button type="button" class="plain" disabled={copies.isUnderWay()} onClick={copy}>
      {picked.length > 0 ? filled(texts.copyChosen, { count: `${picked.length}` }) : texts.copyAll}
    </button>
  );
}

/** How far the copy is, and how it ended until the person takes note. */
export function CopyState({ copies }: { readonly copies: Copies }) {
  useChanges(copies.onChange);
  const copy = copies.current();
  if (copy === null || copy.state === 'asking') return null;
  return (
    <ul class="rows">
      <li>
        {copy.state === 'running' ? (
          <Running progress={copy.progress} />
        ) : (
          <Ended result={copy.result} />
        )}
        <div class="buttons">
          {copy.state === 'running' ? (
            <button type="button" class="plain" onClick={copies.cancel}>
              {texts.stop}
            </button>
          ) : (
            <AfterEnd copies={copies} result={copy.result} />
          )}
        </div>
      </li>
    </ul>
  );
}

function Running({ progress }: { readonly progress: CopyProgress }) {
  const { done, total, bytesDone, bytesTotal } = progress;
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
  const count = (text: string, number = 0) =>
    number > 0 && <small>{filled(text, { count: `${number}` })}</small>;
  if (!result.ok) {
    return (
      <div role="status">
        <span class="problem">{FAILURES[result.code]}</span>
        {count(texts.copied, result.saved)}
      </div>
    );
  }
  return (
    <div role="status">
      {filled(texts.copied, { count: `${result.saved}` })}
      {count(texts.copySkipped, result.skipped)}
      {count(texts.copyBlocked, result.blocked)}
      {count(texts.copyRefused, result.refused)}
    </div>
  );
}

function AfterEnd({
  copies,
  result,
}: {
  readonly copies: Copies;
  readonly result: CopyToThisComputerResult;
}) {
  const open = async (path: string) => {
    if (!(await copies.open(path))) tell(texts.copyNotOpened);
  };
  return (
    <>
      {result.ok && result.saved === 1 && isOpenableCopy(result.location) && (
        <button type="button" class="plain" onClick={() => open(result.location)}>
          {texts.openCopy}
        </button>
      )}
      {result.ok && result.saved > 0 && (
        <button type="button" class="plain" onClick={() => copies.show(result.location)}>
          {texts.showCopy}
        </button>
      )}
      <button type="button" class="plain" onClick={copies.dismiss}>
        {texts.close}
      </button>
    </>
  );
}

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
