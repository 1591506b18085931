import type { PageText } from '../../../../src/shared/texts/page-texts.ts';
import type { OutsideDocument } from '../../../shared/outside-documents.ts';
import { Menu } from '../desk/menu.tsx';
import { kelvora } from '../program.ts';
import { filled, moment, size, texts } from '../words.ts';
import type { Copies } from './copies.ts';
import { canDragOut, dragOut } from './drag-out.ts';
import { fileActs } from './file-acts.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

interface FileRowProps {
  readonly file: KeptFile;
  readonly files: KeptFiles;
  readonly copies: Copies | undefined;
  /** To be copied to the computer with others. */
  readonly isChosen: boolean;
  readonly choose: () => void;
}

/** One file: what it is, what the person wants most of it, and a menu with the rest. */
export function FileRow({ file, files, copies, isChosen, choose }: FileRowProps) {
  const [first, ...others] = fileActs(file, files, copies);
  return (
    <li
      draggable={kelvora !== undefined && canDragOut(kelvora)}
      onDragStart={event => {
        // The engine's own drag would carry the words of the row.
        event.preventDefault();
        if (kelvora) void dragOut(file, files, kelvora);
      }}
    >
      <div class="file">
        {copies && (
          <input
            type="checkbox"
            aria-label={filled(texts.chooseFile, { name: file.name })}
            checked={isChosen}
            onChange={choose}
          />
        )}
        <div>
          <bdi id={file.id}>{file.name}</bdi>
          <small>
            <bdi>{size(file.size)}</bdi> · <bdi>{moment(file.keptAt)}</bdi>
          </small>
          <Outside state={files.outside(file.id)} />
        </div>
      </div>
      <div class="buttons">
        <button type="button" class="plain" aria-describedby={file.id} onClick={first?.act}>
          {first?.name}
        </button>
        <Menu
          class="acts"
          name={filled(texts.actsOf, { name: file.name })}
          entries={() => [others]}
        >
          ⋯
        </Menu>
      </div>
    </li>
  );
}

const OUTSIDE: Readonly<Record<OutsideDocument['state'], PageText>> = {
  opening: 'openingOutside',
  open: 'openOutside',
  'not-kept': 'notKeptOutside',
  'both-kept': 'bothKept',
  'no-program': 'noProgram',
  'disk-full': 'diskFull',
  failed: 'notDone',
};

function Outside({ state }: { readonly state: OutsideDocument['state'] | null }) {
  return state && <small role="status">{texts[OUTSIDE[state]]}</small>;
}
