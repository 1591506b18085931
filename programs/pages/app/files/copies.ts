import {
  asCopyNamePart,
  COPY_TO_THIS_COMPUTER_LIMITS,
  type CopyProgress,
  type CopyToThisComputerResult,
} from '../../../../src/shared/contracts/copy-to-this-computer.ts';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { shownValue } from '../shown-value.ts';
import type { Tasks } from '../tasks.ts';
import type { Workspace } from '../workspace.ts';
import type { KeptFile } from './kept-files.ts';

export const MOST_COPIED = COPY_TO_THIS_COMPUTER_LIMITS.itemsMax;

/** The copy under way, or the last one until the person takes note. */
export type Copy =
  /** The person still chooses where to. */
  | { readonly state: 'asking' }
  | { readonly state: 'running'; readonly progress: CopyProgress }
  | { readonly state: 'ended'; readonly result: CopyToThisComputerResult }
  /** One document, which the page itself handed over. */
  | { readonly state: 'saved'; readonly path: string };

export interface CopiesPorts {
  readonly program: LocalShellBridge['files'];
  readonly askTickets: Workspace['askCopyTickets'];
  readonly tasks: Tasks;
  /** The title of the dialog that asks for a folder. */
  readonly title: string;
}

export type Copies = ReturnType<typeof copiesToComputer>;

/** Brings files of the workspace to a folder that the person chooses, one copy at a time. */
export function copiesToComputer({ program, askTickets, tasks, title }: CopiesPorts) {
  const copy = shownValue<Copy | null>(null);
  let tellReached = (_: number) => {};
  /** The ids of those that are being copied, in their order. */
  let copied: readonly string[] = [];
  const isUnderWay = () => {
    const state = copy.now()?.state;
    return state === 'asking' || state === 'running';
  };

  program.onCopyProgress(progress => {
    if (!isUnderWay()) return;
    tellReached(progress.done);
    copy.become({ state: 'running', progress });
  });

  async function run(files: readonly KeptFile[]): Promise<CopyToThisComputerResult> {
    try {
      const tickets = await askTickets(files.map(({ id }) => id));
      const items = tickets.map((ticket, at) => ({
        ...ticket,
        name: asCopyNamePart(files[at]?.name ?? ''),
        folderPath: null,
      }));
      return await program.copyToThisComputer({ items, suggestedName: asCopyNamePart(title) });
    } catch {
      return { ok: false, code: 'interrupted' };
    }
  }

  return Object.freeze({
    /** Null when there is nothing to tell. */
    current: copy.now,
    onChange: copy.onChange,
    isUnderWay,
    /** That file is not there yet. */
    isCopying(id: string): boolean {
      const now = copy.now();
      return now?.state === 'running' && copied.indexOf(id, now.progress.done) >= 0;
    },
    /** Whether it came to its end. */
    async copy(files: readonly KeptFile[]): Promise<boolean> {
      if (isUnderWay()) return false;
      copy.become({ state: 'asking' });
      copied = files.map(({ id }) => id);
      const names = files.map(({ name }) => name);
      const result = await tasks.during('copy', names, reached => {
        tellReached = reached;
        return run(files);
      });
      // Who cancelled before there was anything needs no word of it.
      copy.become(!result.ok && result.code === 'cancelled' ? null : { state: 'ended', result });
      return result.ok;
    },
    /** False while another one is under way. */
    showSaved(path: string): boolean {
      if (isUnderWay()) return false;
      copy.become({ state: 'saved', path });
      return true;
    },
    cancel: program.cancelCopy,
    dismiss: () => copy.become(null),
    show: program.revealCopied,
    open: async (path: string) => (await program.openCopied(path)).ok,
  });
}
