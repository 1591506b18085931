import type { PageText } from '../../../../src/shared/texts/page-texts.ts';
import type { OutsideDocument } from '../../../shared/outside-documents.ts';
import { Menu } from '../desk/menu.tsx';
import { kelvora } from '../program.ts';
import { filled, moment, size, texts } from '../words.ts';
import { canDragOut, dragOut } from './drag-out.ts';
import { type FileActPorts, fileActs, isRecorded } from './file-acts.ts';
import { FileName } from './file-name.tsx';
import type { KeptFile } from './kept-files.ts';
import { nameInText } from './name-parts.ts';

interface FileRowProps extends FileActPorts {
  readonly file: KeptFile;
  /** Its place among all of them, of which many are not drawn. */
  readonly at: number;
  readonly count: number;
  /** To be copied to the computer, or deleted, with others. */
  readonly isChosen: boolean;
  readonly choose: (withShift: boolean) => void;
  /** The keyboard comes to this row of the list. */
  readonly isReached: boolean;
  readonly reach: () => void;
}

/** One file: what it is, what the person wants most of it, and a menu with the rest. */
export function FileRow({ file, at, count, isReached, reach, ...row }: FileRowProps) {
  const { isChosen, choose, files } = row;
  const [first, ...others] = fileActs(file, row);
  const state = stateOf(file, row);
  return (
    <li
      data-at={at}
      aria-setsize={count}
      aria-posinset={at + 1}
      aria-labelledby={file.id}
      tabIndex={isReached ? 0 : -1}
      data-first={isReached || undefined}
      onFocusIn={reach}
      onDblClick={({ target }) => {
        if (target instanceof Element && !target.closest('button, input')) first?.act();
      }}
      onContextMenu={event => {
        event.preventDefault();
        event.currentTarget.querySelector<HTMLElement>('.acts > [aria-expanded=false]')?.click();
      }}
      draggable={kelvora !== undefined && canDragOut(kelvora)}
      onDragStart={event => {
        // The engine's own drag would carry the words of the row.
        event.preventDefault();
        if (kelvora) void dragOut(file, files, kelvora);
      }}
    >
      <div class="file">
        <input
          type="checkbox"
          aria-label={filled(texts.chooseFile, { name: file.name })}
          checked={isChosen}
          onClick={({ shiftKey }) => choose(shiftKey)}
        />
        <div>
          <FileName id={file.id} name={file.name} />
          {state ? (
            <small role="status" title={texts[state]}>
              {texts[state]}
            </small>
          ) : (
            <small>
              <bdi>{size(file.size)}</bdi> · <bdi>{moment(file.keptAt)}</bdi>
            </small>
          )}
        </div>
      </div>
      <div class="buttons">
        <button type="button" class="plain" aria-describedby={file.id} onClick={first?.act}>
          {first?.name}
        </button>
        <Menu
          class="acts"
          name={filled(texts.actsOf, { name: nameInText(file.name) })}
          entries={() => [others]}
        >
          ⋯
        </Menu>
      </div>
    </li>
  );
}

/** What happens to it; null: nothing does. */
function stateOf(file: KeptFile, { files, copies }: FileActPorts): PageText | null {
  const outside = files.outside(file.id);
  if (outside) return OUTSIDE[outside];
  if (isRecorded(file, files)) return 'recordedNow';
  return copies?.isCopying(file.id) ? 'copying' : null;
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
