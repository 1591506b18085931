import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { DRAG_STAGE_MAX_BYTES } from '../../../../src/shared/contracts/whole-files.ts';
import { nameOutside } from '../../../../src/shared/safe-file-name.ts';
import { tell } from '../desk/notices.tsx';
import { isMainWindow } from '../program.ts';
import { texts } from '../words.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

/** The program keeps a picture of this name for the next drag too. */
const DRAG_ICON_FILENAME = 'tovrel-drag-icon.png';

/** What leaves by a drag must count as a download, and Linux has no mark for that. */
export function canDragOut({ platform }: PageBridge): boolean {
  return isMainWindow && platform !== 'linux';
}

/** The person goes on holding the file while the program gets a copy ready for other programs. */
export async function dragOut(file: KeptFile, files: KeptFiles, program: PageBridge) {
  const [path, icon] = await Promise.all([stage(file, files, program), stageIcon(program)]).catch(
    () => [null, null],
  );
  if (path && icon) program.startDrag(path, icon);
  else tell(texts.notDragged);
}

async function stage({ id, name, size }: KeptFile, files: KeptFiles, program: PageBridge) {
  const content = size <= DRAG_STAGE_MAX_BYTES ? await files.open(id) : null;
  return content && program.stageForDrag(nameOutside(name), await content.arrayBuffer());
}

let staged: string | null = null;

async function stageIcon(program: PageBridge): Promise<string | null> {
  staged ??= await program.stageForDrag(DRAG_ICON_FILENAME, await drawIcon());
  return staged;
}

/** A sheet of paper with a few lines. */
async function drawIcon(): Promise<ArrayBuffer> {
  const canvas = new OffscreenCanvas(40, 50);
  const pen = canvas.getContext('2d');
  if (pen) {
    pen.fillStyle = '#ffffff';
    pen.strokeStyle = '#6b7280';
    pen.fillRect(1, 1, 38, 48);
    pen.strokeRect(1.5, 1.5, 37, 47);
    for (const y of [14.5, 22.5, 30.5]) pen.strokeRect(9, y, 22, 0);
  }
  return (await canvas.convertToBlob()).arrayBuffer();
}
