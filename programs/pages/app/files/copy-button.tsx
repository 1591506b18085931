/*
 * Draws one button that copies either the chosen files or the whole list, and reports the copied
 * files through `onCopied` once the copy has succeeded. It is disabled while a copy is under way.
 */
import { tell } from '../desk/notices.tsx';
import { useChanges } from '../use-changes.ts';
import { filled, texts } from '../words.ts';
import { type Copies, MOST_COPIED } from './copies.ts';
import type { KeptFile } from './kept-files.ts';

interface CopyButtonProps {
  readonly copies: Copies;
  readonly files: readonly KeptFile[];
  readonly chosen: ReadonlySet<string>;
  readonly onCopied: (files: readonly KeptFile[]) => void;
}

/** Copies the chosen files; without a choice, all. */
export function CopyButton({ copies, files, chosen, onCopied }: CopyButtonProps) {
  useChanges(copies.onChange);
  const picked = files.filter(({ id }) => chosen.has(id));
  const wanted = picked.length > 0 ? picked : files;
  const copy = async () => {
    // Too many files are turned down as a whole before anything starts; the count is that of
    // `wanted`, so it also applies without a choice.
    if (wanted.length > MOST_COPIED)
      return tell(filled(texts.tooManyToCopy, { count: MOST_COPIED }));
    if (await copies.copy(wanted)) onCopied(wanted);
  };
  // Stands after the hook, since hooks have to run in the same order at each drawing.
  if (files.length === 0) return null;
  return (
    <button type="button" class="plain" disabled={copies.isUnderWay()} onClick={copy}>
      {picked.length > 0 ? filled(texts.copyChosen, { count: picked.length }) : texts.copyAll}
    </button>
  );
}
