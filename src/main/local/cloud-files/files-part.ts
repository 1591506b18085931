import { connectionPart } from '../connections/connection-part.ts';
import type { FilesPartSetup } from '../parts/application-parts.ts';
import type { Part } from '../parts/part.ts';
import { createShellFilesChannel } from './files-channel.ts';
import { createFilesConnectionStore } from './files-connection-store.ts';
import { type FilesSettings, resolveFilesSettings } from './files-provider-settings.ts';

const FILES_PART_NAME = 'cloud-files';

export interface FilesPartOptions extends FilesPartSetup {
  /** Those of the build where none are given. */
  readonly settings?: FilesSettings | undefined;
}

/** The drives and the documents that are open in other programs. */
export function createFilesPart({
  directory,
  installationId,
  filesKey,
  keyStore,
  settings = resolveFilesSettings(),
  ...ports
}: FilesPartOptions): Part {
  const store = createFilesConnectionStore({ directory, installationId, filesKey, keyStore });
  return connectionPart(FILES_PART_NAME, store, workspaceUnlocked =>
    createShellFilesChannel({ ...ports, store, settings, workspaceUnlocked }),
  );
}
