import { readFileSync, statSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { BUILD_VALUES } from '../../../../shared/build-values.ts';
import { safely } from '../../../../shared/guarded.ts';
import {
  type Guard,
  isAnything,
  listOf,
  oneOf,
  parseJson,
  readRecord,
  text,
} from '../../../../shared/strict-read.ts';
import { RESOURCES } from '../../build/resources.ts';

const PACKAGED_GOOGLE_CLIENTS_FILE = join('local', 'google-clients.json');
const PACKAGED_GOOGLE_CLIENTS_FORMAT = 'kelvora-local-google-clients/1';
const MAX_FILE_BYTES = 65_536;
const CLIENT_VALUE_SHAPE = /^[\w-]*$/;

/** By a client's id, the second value that Google gave it; the program's own code holds none. */
export type GoogleClientValues = ReadonlyMap<string, string>;

/** What the reading needs of the run. */
export interface ClientValueSources {
  readonly packaged: boolean;
  readonly resourcesPath: string | null;
  /** Null for anything but a file of at most so many bytes. */
  readFile(file: string, maxBytes: number): Uint8Array | null;
}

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

/** All or nothing: a file with one wrong entry counts as none. */
function fromPackage(
  resourcesPath: string,
  { readFile }: Pick<ClientValueSources, 'readFile'>,
  clientIds: ReadonlySet<string>,
): GoogleClientValues | null {
  const file = join(resourcesPath, PACKAGED_GOOGLE_CLIENTS_FILE);
  const bytes = readFile(file, MAX_FILE_BYTES);
  // Drops a byte order mark, which some editors write.
  const content = bytes && readRecord(parseJson(new TextDecoder().decode(bytes)), CONTENT);
  if (!content) return null;
  const values = new Map<string, string>();
  for (const entry of content.clients) {
    const client = readRecord(entry, CLIENT);
    if (!client || !clientIds.has(client.clientId) || values.has(client.clientId)) return null;
    values.set(client.clientId, client.clientValue);
  }
  return values;
}

const isList: Guard<readonly unknown[]> = listOf(isAnything);
const CONTENT = { format: oneOf([PACKAGED_GOOGLE_CLIENTS_FORMAT]), clients: isList };
const CLIENT = {
  clientId: text(200),
  clientValue: text(128, { least: 10, pattern: CLIENT_VALUE_SHAPE }),
};

export function processSources(): ClientValueSources {
  return Object.freeze({
    packaged: BUILD_VALUES.packaged,
    resourcesPath: RESOURCES,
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
