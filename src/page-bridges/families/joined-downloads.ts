import type { PageEvent } from '../../shared/contracts/page-bridge/page-call.ts';
import { downloadSlices, shell } from '../../shared/contracts/page-bridge/shell-families.ts';
import type {
  DownloadComplete,
  DownloadForInternalSave,
  DownloadHandOver,
  DownloadSlice,
} from '../../shared/contracts/page-downloads.ts';
import type { MainSide } from '../main-side.ts';

/** Files that are to be kept in the workspace, put together from the slices in which they cross. */
export function joinedDownloads({
  event,
}: Pick<MainSide, 'event'>): PageEvent<DownloadForInternalSave> {
  const joining = new Map<string, { readonly data: Uint8Array<ArrayBuffer>; filled: number }>();

  event<DownloadSlice>(downloadSlices)(({ id, fileSize, offset, data }) => {
    // It begins again when the page was about to go, and stayed.
    if (offset === 0) joining.set(id, { data: new Uint8Array(fileSize), filled: 0 });
    const file = joining.get(id);
    if (file?.filled !== offset) return;
    file.data.set(data, offset);
    file.filled += data.length;
  });
  event<DownloadComplete>(shell.onDownloadComplete)(({ id }) => joining.delete(id));

  const saved = event<DownloadForInternalSave | DownloadHandOver>(shell.onDownloadForInternalSave);
  return hear =>
    saved(file => {
      if ('data' in file) return hear(file);
      const { data, filled } = joining.get(file.id) ?? { data: new Uint8Array(), filled: 0 };
      if (filled === file.fileSize) hear({ ...file, data });
    });
}
