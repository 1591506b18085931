import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { succeeds } from '../../../../src/shared/guarded.ts';
import { tell } from '../desk/notices.tsx';
import { kelvora } from '../program.ts';
import { filled, texts } from '../words.ts';
import type { KeptFiles } from './kept-files.ts';

/** Nobody waits to hear how it went, so the person is told either way. */
export async function addAndTell(files: KeptFiles, name: string, content: Blob): Promise<void> {
  if (await succeeds(files.add(name, content))) tellKept(name);
  else tell(filled(texts.notAdded, { names: withoutDirectionMarks(name) }));
}

/** A download may take long enough for the person to have gone to another program. */
export function tellKept(name: string): void {
  const body = filled(texts.fileKept, { name: withoutDirectionMarks(name) });
  tell(body);
  if (document.hasFocus()) return;
  kelvora?.showNotification({ title: texts.files, body, type: 'download', link: '/files' });
}
