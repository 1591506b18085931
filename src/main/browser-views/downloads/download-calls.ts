import { DOWNLOAD_CHANNELS } from '../../../shared/contracts/workspace-page-channels.ts';
import { text } from '../../../shared/strict-read.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import type { DownloadRouting } from './download-routing.ts';

const isId = text(120);

/** What the person does with a download, on the page that was told of it. */
export function answerDownloadCalls(
  { desktop: { channels }, isTrustedShellSender }: PageModuleGround,
  downloads: Pick<DownloadRouting, 'cancel' | 'goOn'>,
): void {
  channels.on(DOWNLOAD_CHANNELS.cancel, (event, id) => {
    if (isTrustedShellSender(event) && isId(id)) downloads.cancel(id);
  });
  channels.handle(DOWNLOAD_CHANNELS.goOn, (event, id) =>
    isTrustedShellSender(event) && isId(id) ? downloads.goOn(id) : null,
  );
}
