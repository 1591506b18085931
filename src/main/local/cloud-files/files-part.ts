import { connectionPart } from '../connections/connection-part.ts';
import type { FilesPartSetup } from '../parts/application-parts.ts';
import type { Part } from '../parts/part.ts';
import { DRIVES } from './drives.ts';
import { createShellFilesChannel } from './files-channel.ts';
import { type FilesSettings, resolveFilesSettings } from './files-provider-settings.ts';

interface FilesPartOptions extends FilesPartSetup {
  /** Those of the build where none are given. */
  readonly settings?: FilesSettings | undefined;
}

/** The drives and the documents that are open in other programs. */
export function createFilesPart({
  settings = resolveFilesSettings(),
  ...setup
}: FilesPartOptions): Part {
  return connectionPart('cloud-files', DRIVES, setup, ports =>
    createShellFilesChannel({
      ...setup,
      ...ports,
      settings,
      transport: setup.transportTo(settings.allowedOrigins),
    }),
  );
}
