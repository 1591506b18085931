import { isReservedDeviceName } from '../../../shared/device-names.ts';

const COPY_NAME_MAX_UTF8_BYTES = 255;
/** Windows takes none of these in a name, and half a character is none. */
const UNSAFE_NAME_CHARACTERS = /[<>:"|?*]|\p{Surrogate}/gu;

/** The name as every system can keep it. */
export function safeCopyName(name: string): string {
  const plain = name.replace(UNSAFE_NAME_CHARACTERS, '_').replace(/[. ]+$/, '') || '_';
  const short = shortened(plain);
  return isReservedDeviceName(short) ? shortened(`_${short}`) : short;
}

/** The name under which a file stands when others have the names before; from 2 on. */
export function numberedCopyName(name: string, number: number): string {
  const { stem, extension } = inParts(name);
  const end = ` (${number})${extension}`;
  return (firstBytes(stem, COPY_NAME_MAX_UTF8_BYTES - Buffer.byteLength(end)) || '_') + end;
}

/** Cut before the extension, by which the computer knows its program. */
function shortened(name: string): string {
  if (Buffer.byteLength(name) <= COPY_NAME_MAX_UTF8_BYTES) return name;
  const { stem, extension } = inParts(name);
  const room = COPY_NAME_MAX_UTF8_BYTES - Buffer.byteLength(extension);
  const kept = room > 0 ? extension : '';
  const cut = kept ? firstBytes(stem, room) : firstBytes(name, COPY_NAME_MAX_UTF8_BYTES);
  return (cut.replace(/[. ]+$/, '') || '_') + kept;
}

/** A dot in front hides a file and begins no extension. */
function inParts(name: string) {
  const dot = name.lastIndexOf('.');
  return dot > 0
    ? { stem: name.slice(0, dot), extension: name.slice(dot) }
    : { stem: name, extension: '' };
}

/** As many whole characters as have room. */
function firstBytes(text: string, most: number): string {
  let bytes = 0;
  let end = 0;
  for (const character of text) {
    bytes += Buffer.byteLength(character);
    if (bytes > most) break;
    end += character.length;
  }
  return text.slice(0, end);
}
