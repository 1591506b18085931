import { shell } from '../../../shared/contracts/page-bridge/shell-families.ts';
import { text } from '../../../shared/strict-read.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import type { DownloadRouting } from './download-routing.ts';

const isId = text(120);

/** What the person does with a download, on the page that was told of it. */
export function answerDownloadCalls(
  { desktop: { channels } }: PageModuleGround,
  downloads: Pick<DownloadRouting, 'cancel' | 'goOn'>,
): void {
  channels.answer(shell.cancelDownload, (_, id) => {
    if (isId(id)) downloads.cancel(id);
  });
  channels.answer(shell.goOnWithDownload, (_, id) => (isId(id) ? downloads.goOn(id) : null));
}
