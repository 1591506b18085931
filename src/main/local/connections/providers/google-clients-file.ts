import {
  type Guard,
  isAnything,
  listOf,
  oneOf,
  parseJson,
  readRecord,
  text,
} from '../../../../shared/strict-read.ts';

/** By a client's id, the second value that Google gave it; the program's own code holds none. */
export type GoogleClientValues = ReadonlyMap<string, string>;

export const MAX_GOOGLE_CLIENTS_BYTES = 65_536;

/**
 * Reads `{"format":"kelvora-local-google-clients/1","clients":[{"clientId":"…","clientValue":"…"}]}`,
 * all or nothing: null for a file with one wrong entry. The build judges by it too what it is given,
 * since the program itself says nothing.
 */
export function readGoogleClients(
  bytes: Uint8Array,
  clientIds: ReadonlySet<string>,
): GoogleClientValues | null {
  if (bytes.length > MAX_GOOGLE_CLIENTS_BYTES) return null;
  // Drops a byte order mark, which some editors write.
  const content = readRecord(parseJson(new TextDecoder().decode(bytes)), CONTENT);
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
const CONTENT = { format: oneOf(['kelvora-local-google-clients/1']), clients: isList };
const CLIENT = {
  clientId: text(200),
  clientValue: text(128, { least: 10, pattern: /^[\w-]*$/ }),
};
