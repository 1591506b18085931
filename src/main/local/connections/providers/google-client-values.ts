import { readFileSync, statSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { BUILD_VALUES } from '../../../../shared/build-values.ts';
import { safely } from '../../../../shared/guarded.ts';
import { RESOURCES } from '../../build/resources.ts';
import {
  type GoogleClientValues,
  MAX_GOOGLE_CLIENTS_BYTES,
  readGoogleClients,
} from './google-clients-file.ts';

const PACKAGED_GOOGLE_CLIENTS_FILE = join('local', 'google-clients.json');

/** What the reading needs of the run. */
type ClientValueSources = ReturnType<typeof processSources>;

const declared = new Set<string>();
let held: GoogleClientValues | null = null;

/** Each module declares its own client as it is loaded: only of these may a value be given. */
export function declareKelvoraGoogleClient(clientId: string): void {
  declared.add(clientId);
}

/** The empty text for a client without one. The file is read once in a run. */
export function heldGoogleClientValue(clientId: string): string {
  held ??= readGoogleClientValues(processSources(), declared);
  return held.get(clientId) ?? '';
}

export function readGoogleClientValues(
  sources: ClientValueSources,
  clientIds: ReadonlySet<string>,
): GoogleClientValues {
  const { packaged, resourcesPath } = sources;
  if (!packaged || resourcesPath === null || !isAbsolute(resourcesPath)) return new Map();
  return safely(() => fromPackage(resourcesPath, sources, clientIds), null) ?? new Map();
}

function fromPackage(
  resourcesPath: string,
  { readFile }: Pick<ClientValueSources, 'readFile'>,
  clientIds: ReadonlySet<string>,
): GoogleClientValues | null {
  const file = join(resourcesPath, PACKAGED_GOOGLE_CLIENTS_FILE);
  const bytes = readFile(file, MAX_GOOGLE_CLIENTS_BYTES);
  return bytes && readGoogleClients(bytes, clientIds);
}

export function processSources() {
  return Object.freeze({
    packaged: BUILD_VALUES.packaged,
    resourcesPath: RESOURCES,
    /** Null for anything but a file of at most so many bytes. */
    readFile: (file: string, maxBytes: number) =>
      safely(() => {
        const found = statSync(file);
        if (!found.isFile() || found.size > maxBytes) return null;
        const bytes = readFileSync(file);
        // It may have grown since.
        return bytes.length > maxBytes ? null : bytes;
      }, null),
  });
}

/** Joins the value to a client's settings so that no log line and no copy of them takes it along. */
export function withHiddenClientValue<Target extends object>(
  target: Target,
  value: string,
): Target & { readonly desktopClientSecret: string } {
  return Object.defineProperty(target, 'desktopClientSecret', { value }) as Target & {
    readonly desktopClientSecret: string;
  };
}
