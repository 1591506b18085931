import { Menu } from '../desk/menu.tsx';
import { kelvora } from '../program.ts';
import { filled, moment, size, texts } from '../words.ts';
import { canDragOut, dragOut } from './drag-out.ts';
import { fileActs } from './file-acts.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { isDocument, openCopy, savedCopies } from './saved-copies.ts';

/** One file: what it is, what the person wants most of it, and a menu with the rest. */
export function FileRow({ file, files }: { readonly file: KeptFile; readonly files: KeptFiles }) {
  const [first, ...others] = fileActs(file, files);
  return (
    <li
      draggable={kelvora !== undefined && canDragOut(kelvora)}
      onDragStart={event => {
        // The engine's own drag would carry the words of the row.
        event.preventDefault();
        if (kelvora) void dragOut(file, files, kelvora);
      }}
    >
      <div>
        <bdi>{file.name}</bdi>
        <small>
          <bdi>{size(file.size)}</bdi> · <bdi>{moment(file.keptAt)}</bdi>
        </small>
        <SavedCopy path={savedCopies.pathOf(file)} />
      </div>
      <div class="buttons">
        <button type="button" class="plain" onClick={first?.act}>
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

/** The person most likely wants to go on with the copy. */
function SavedCopy({ path }: { readonly path: string | null }) {
  if (path === null || !kelvora) return null;
  const program = kelvora;
  return (
    <small class="copy" role="status">
      {texts.copySaved}{' '}
      {isDocument(path) && (
        <button type="button" class="link" onClick={() => void openCopy(path, program)}>
          {texts.openCopy}
        </button>
      )}{' '}
      <button type="button" class="link" onClick={() => program.revealInFolder(path)}>
        {texts.showCopy}
      </button>
    </small>
  );
}
