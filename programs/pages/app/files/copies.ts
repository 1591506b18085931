import {
  asCopyNamePart,
  COPY_TO_THIS_COMPUTER_LIMITS,
  type CopyProgress,
  type CopyToThisComputerFailure,
  isOpenableCopy,
  type CopyToThisComputerResult as Result,
} from '../../../../src/shared/contracts/copy-to-this-computer.ts';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { nameOutside } from '../../../../src/shared/safe-file-name.ts';
import { fill } from '../../../../src/shared/texts/text-record.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { shownValue } from '../shown-value.ts';
import type { BegunTask, SeenTask, Tasks } from '../tasks/tasks.ts';
import { filled, received, someNames, texts } from '../words.ts';
import type { Workspace } from '../workspace.ts';
import type { KeptFile } from './kept-files.ts';
import { nameInText } from './name-parts.ts';

const { itemsMax } = COPY_TO_THIS_COMPUTER_LIMITS;
/** A file takes its time however small it is: as long as so many bytes. */
const EACH = 1_000_000;

interface CopiesPorts {
  readonly program: LocalShellBridge['files'];
  readonly askTickets: Workspace['askCopyTickets'];
  readonly tasks: Tasks;
}

export type Copies = ReturnType<typeof copiesToComputer>;

/** Brings files of the workspace to a folder that the person chooses, one copy at a time. */
export function copiesToComputer({ program, askTickets, tasks }: CopiesPorts) {
  /** Null: nothing is copied. None: the person still chooses where to. */
  const coming = shownValue<readonly KeptFile[] | null>(null);
  /** What is told of it stands until the person or the next one takes it away. */
  let last: BegunTask | undefined;

  async function copyOnce(files: readonly KeptFile[], title: string): Promise<Result> {
    try {
      const tickets = await askTickets(files.map(({ id }) => id));
      const items = tickets.map((ticket, at) => ({
        ...ticket,
        name: asCopyNamePart(nameOutside(files[at]?.name ?? '')),
        folderPath: null,
      }));
      return await program.copyToThisComputer({
        items,
        suggestedName: asCopyNamePart(title),
      });
    } catch {
      return { ok: false, code: 'interrupted' };
    }
  }

  /** The program takes only so many at once, and asks each time where to. */
  async function run(
    files: readonly KeptFile[],
    hear: (progress: CopyProgress) => void,
  ): Promise<Result> {
    const all = { saved: 0, skipped: 0, blocked: 0, refused: 0, location: '' };
    const total = Math.ceil(files.length / itemsMax);
    for (let done = 0; done < files.length; done += itemsMax) {
      const count = fill(texts.receivedOf, { done: done / itemsMax + 1, total });
      const title = total > 1 ? `${texts.copyWhere} (${count})` : texts.copyWhere;
      const before = bytesOf(files.slice(0, done));
      const stopHearing = program.onCopyProgress(told =>
        hear({
          ...{ done: done + told.done, total: files.length },
          ...{ bytesDone: before + told.bytesDone, bytesTotal: bytesOf(files) },
        }),
      );
      const result = await copyOnce(files.slice(done, done + itemsMax), title);
      stopHearing();
      if (!result.ok) return done === 0 ? result : after({ ...all, done }, result);
      all.saved += result.saved;
      all.skipped += result.skipped;
      all.blocked += result.blocked;
      all.refused += result.refused ?? 0;
      all.location = result.location;
    }
    return { ok: true, ...all };
  }

  function begin(names: readonly string[]) {
    last?.end();
    const task = tasks.begin('copy', names);
    last = task;
    return { task, close: { name: texts.close, act: () => task.end() } };
  }

  const copies = Object.freeze({
    onChange: coming.onChange,
    isUnderWay: () => coming.now() !== null,
    /** That file is not there yet. */
    isCopying: (id: string) => coming.now()?.some(file => file.id === id) === true,
    /** Whether it came to its end. */
    async copy(files: readonly KeptFile[]): Promise<boolean> {
      if (coming.now()) return false;
      coming.become([]);
      const names = files.map(({ name }) => name);
      const { task, close } = begin(names);
      const result = await run(files, ({ done, total, bytesDone, bytesTotal }) => {
        if (coming.now()?.length !== files.length - done) {
          // From now on this one tells what broke off.
          tasks.madeGood('copy', names);
          coming.become(files.slice(done));
          // Until its end the last one is not done either.
          task.left(names.slice(Math.min(done, names.length - 1)));
        }
        const count = filled(texts.receivedOf, { done, total });
        task.show({
          name: texts.copying,
          words: `${count} · ${received(bytesDone, bytesTotal)}`,
          ...{ done: bytesDone + done * EACH, total: bytesTotal + total * EACH },
          acts: [{ name: texts.stop, act: program.cancelCopy }],
        });
      });
      coming.become(null);
      if (result.ok) tasks.madeGood('copy', names);
      const seen = endOf(result, names, program);
      const rest = result.ok ? [] : files.slice(result.done);
      const again = { name: texts.tryAgain, act: () => void copies.copy(rest) };
      const told = { ...seen, acts: [...seen.acts, ...(rest.length > 0 ? [again] : []), close] };
      // Who cancelled before there was anything needs no word of it.
      if (!result.ok && result.code === 'cancelled') task.end();
      else if (result.ok || ANSWERED.includes(result.code)) task.end(told);
      else task.stop(told);
      return result.ok;
    },
    /** One document, which the page itself handed over. */
    tellSaved(path: string, acts: readonly MenuEntry[]) {
      if (coming.now()) return tell(savedAt(path));
      const { task, close } = begin([]);
      task.end({ name: savedAt(path), words: '', end: 'well', acts: [...acts, close] });
    },
  });
  return copies;
}

const bytesOf = (files: readonly KeptFile[]) => files.reduce((sum, { size }) => sum + size, 0);

/** What came before counts too, also where the person then chose no other place. */
function after(
  before: { readonly saved: number; readonly done: number },
  { code, saved = 0, done = 0 }: Extract<Result, { readonly ok: false }>,
): Result {
  return {
    ok: false,
    code: code === 'cancelled' ? 'cancelled_partway' : code,
    ...{ saved: before.saved + saved, done: before.done + done },
  };
}

function endOf(
  result: Result,
  names: readonly string[],
  program: CopiesPorts['program'],
): SeenTask {
  const count = (text: string, number = 0) => (number > 0 ? [filled(text, { count: number })] : []);
  if (!result.ok) {
    const words = [COPY_FAILURES[result.code], ...count(texts.copied, result.saved)].join(' ');
    return { name: someNames(names.slice(result.done)), words, end: 'badly', acts: [] };
  }
  const { saved, skipped, blocked, refused, location } = result;
  const others = [
    ...count(texts.copySkipped, skipped),
    ...count(texts.copyBlocked, blocked),
    ...count(texts.copyRefused, refused),
  ];
  // Among others it lies in a folder, which has no name to tell of it.
  const isOne = saved === 1 && others.length === 0;
  const open = async () => {
    if (!(await program.openCopied(location)).ok) tell(texts.copyNotOpened);
  };
  const show = { name: texts.showCopy, act: () => program.revealCopied(location) };
  const isOpenable = saved === 1 && isOpenableCopy(location);
  return {
    name: isOne ? savedAt(location) : filled(texts.copied, { count: saved }),
    words: others.join(' · '),
    end: 'well',
    acts: [
      ...(isOpenable ? [{ name: texts.openFile, act: () => void open() }] : []),
      ...(saved > 0 ? [show] : []),
    ],
  };
}

/** The person may have given it another name. */
export function savedAt(path: string): string {
  return filled(texts.copySaved, { name: nameInText(/[^\\/]*$/.exec(path)?.[0] ?? path) });
}

/** Nothing broke off by itself: it is the answer to what the person has just chosen. */
const ANSWERED: readonly CopyToThisComputerFailure[] = [
  'cancelled_partway',
  'location_refused',
  'invalid_chosen_name',
];

export const COPY_FAILURES: Readonly<Record<CopyToThisComputerFailure, string>> = {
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
