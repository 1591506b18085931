import { freeName } from '../../../../src/shared/file-name-room.ts';
import { SAFE_NAME_ROOM, sanitizeIpcFilename } from '../../../../src/shared/safe-file-name.ts';

interface OtherNames {
  readonly isTaken: (name: string) => boolean;
  /** For a file whose own name holds nothing that can be read. */
  readonly nameless: string;
}

/** As near to the file's own name as every computer can keep it, and none that another file has. */
export function nameToKeep(given: string, { isTaken, nameless }: OtherNames): string {
  return freeName(safeName(given) ?? nameless, isTaken, SAFE_NAME_ROOM);
}

function safeName(given: string): string | null {
  // It is one name, so what would part it elsewhere leads nowhere.
  const whole = given.normalize('NFKC').replace(/[/\\:]/g, '-');
  // Windows takes some words for devices, but none with a line before it.
  for (const name of [whole, whole.replace(/\p{L}/u, '_$&')]) {
    const safe = sanitizeIpcFilename(name);
    if (safe.ok) return safe.filename;
  }
  return null;
}
