import { isGooglePickedFileId } from '../../../src/main/local/cloud-files/files-channel-protocol.ts';
import { refused } from '../../../src/shared/coded-error.ts';
import { type Guarded, listOf, record, text } from '../../../src/shared/strict-read.ts';
import type { FileStore } from '../../shared/files/file-store.ts';
import { storedList } from '../files/stored-list.ts';
import type { ShellFiles } from '../main-side/shell-files.ts';
import { type ConnectionAsks, MIN_TOKEN_VALIDITY_MS } from './held-connection.ts';

/** Google names a picked file once, right after the pick. */
const isPickedFile = record({ accountId: text(255), fileId: isGooglePickedFileId });
type PickedFile = Guarded<typeof isPickedFile>;

/** The file that holds their list. */
const PICKED_FILES = '6b0f5f0e-3c64-4a0b-b7a5-0d7f6b6f2a91';

/** The person's drives, as the main side is asked for them. */
export function driveAsks(
  { ask }: Pick<ShellFiles, 'ask'>,
  files: Pick<FileStore, 'open' | 'write'>,
): ConnectionAsks {
  const list = storedList(files, PICKED_FILES, listOf(isPickedFile));
  let picked: readonly PickedFile[] = [];
  /** How many the last pick had no room for. */
  let leftOutFiles = 0;

  /** False where the disk did not take it. */
  async function change(next: (all: readonly PickedFile[]) => readonly PickedFile[]) {
    try {
      await list.change(next);
      picked = await list.all();
      return true;
    } catch {
      return false;
    }
  }

  async function pick(connectId: string) {
    const answer = await ask('pick', { provider: 'google', connectId, mimeTypes: [] });
    if (!answer.ok) return answer;
    const { account, pickedFileIds, pickedFileIdsOverLimit } = answer;
    const { accountId } = account;
    const isKept = await change(all => [
      // What was picked before stays open, and another account's files are out of reach.
      ...all.filter(file => file.accountId === accountId && !pickedFileIds.includes(file.fileId)),
      ...pickedFileIds.map(fileId => ({ accountId, fileId })),
    ]);
    if (!isKept) return refused('LOCAL_FILES_FAILED');
    leftOutFiles = pickedFileIdsOverLimit ?? 0;
    return answer;
  }

  return Object.freeze<ConnectionAsks>({
    async list() {
      picked = await list.all().catch(() => []);
      return ask('list', {});
    },
    connect: (provider, connectId) =>
      provider === 'google'
        ? pick(connectId)
        : ask('connect', { provider, connectId, grant: 'own' }),
    cancelConnect: connectId => ask('cancel-connect', { connectId }),
    askForAccess: ({ provider, accountId }) =>
      ask('access-token', { provider, accountId, minValidityMs: MIN_TOKEN_VALIDITY_MS }),
    async disconnect({ provider, accountId }, revokeAtProvider) {
      const answer = await ask('disconnect', { provider, accountId, revokeAtProvider });
      if (answer.ok && provider === 'google') await change(() => []);
      return answer;
    },
    detailsOf: ({ provider, accountId }) =>
      provider === 'google'
        ? {
            pickedFiles: picked.filter(file => file.accountId === accountId).length,
            leftOutFiles,
          }
        : {},
  });
}
