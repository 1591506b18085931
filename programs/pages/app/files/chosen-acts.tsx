/*
 * Offers copying and deleting for the list of files, based on which ids are chosen. Copying falls
 * back to the whole list when nothing is chosen, while deleting appears only with a choice, so it
 * can never hit all files by default.
 */
import { Act } from '../desk/acts.tsx';
import { filled, texts } from '../words.ts';
import type { Copies } from './copies.ts';
import { removeFiles } from './file-acts.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

interface ChosenActsProps {
  readonly all: readonly KeptFile[];
  readonly files: KeptFiles;
  readonly copies: Copies | undefined;
  readonly chosen: ReadonlySet<string>;
  readonly choose: (files: readonly KeptFile[], isChosen: boolean) => void;
}

/** What can be done with the chosen files together; without a choice all are copied. */
export function ChosenActs({ all, files, copies, chosen, choose }: ChosenActsProps) {
  // Chosen ids without a file in `all` drop out here, so the counts in the names match what is
  // acted on.
  const picked = all.filter(({ id }) => chosen.has(id));
  const count = picked.length;
  const wanted = count > 0 ? picked : all;
  const copy = async () => {
    // The choice stays when the copy does not succeed, so the person can start it again with the
    // same files.
    if (await copies?.copy(wanted)) choose(wanted, false);
  };
  return (
    <>
      {copies && all.length > 0 && (
        <Act
          isOff={copies.isUnderWay()}
          name={count > 0 ? filled(texts.copyChosen, { count }) : texts.copyAll}
          act={copy}
        />
      )}
      {count > 0 && (
        <Act
          name={filled(texts.deleteChosen, { count })}
          act={() => void removeFiles(picked, files)}
        />
      )}
    </>
  );
}
