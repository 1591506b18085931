import { render } from 'preact';
import { letFocusBeHeard } from '../../../src/shared/heard-focus.ts';
import { onSizeWanted } from '../../../src/shared/page-sizes.ts';
import { systemClock } from '../../../src/shared/timers.ts';
import { hasFiles, refuseDroppedFiles } from './files/dropped-files.ts';
import { report } from './files/file-page-reports.ts';
import { prepareForPrinting } from './files/print-file.ts';
import { keepReadingKeys } from './files/reading-keys.ts';
import { ShownFile } from './files/shown-file.tsx';
import { Printed } from './paper/printed.tsx';
import { selectReadTextAlone } from './typing/select-all.ts';
import { workspace } from './workspace.ts';

/**
 * The page that shows one of the user's files, in a view above the workspace's page. It runs in a
 * process of its own, because a hostile file can block or crash the process that shows it.
 */
const asked = new URLSearchParams(location.search);
const [id = '', name = '', from] = ['id', 'name', 'from'].map(key => asked.get(key) ?? undefined);
const size = Number(asked.get('size'));
// This page does nothing when the session ends, because the workspace locks then and closes the
// page.
const { addressOf, readPart } = workspace(systemClock, () => {}).kept;

document.title = name;
document.body.className = 'file-page front';
keepReadingKeys();
// The window host sends this event early enough for the page to prepare itself.
addEventListener('beforeprint', prepareForPrinting);
refuseDroppedFiles();
addEventListener('dragenter', event => hasFiles(event) && report('filesAbove'));
// Only reports which text size the user wants, because the workspace's page sets the size of all
// views.
onSizeWanted(
  () => 1,
  size => report(size === 1 ? 'normalSize' : size > 1 ? 'larger' : 'smaller'),
);
letFocusBeHeard();
selectReadTextAlone();
render(
  <>
    <Printed />
    <ShownFile
      address={addressOf({ id, name, size, keptAt: '' })}
      read={() => readPart(id)}
      from={from === undefined ? undefined : Number(from)}
      {...{ name, size }}
    />
  </>,
  document.body,
);
