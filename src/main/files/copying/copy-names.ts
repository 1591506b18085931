import { cutBefore, inParts } from '../../../shared/file-name-room.ts';
import { isReservedDeviceName } from '../../../shared/reserved-file-names.ts';

/** Windows takes none of these in a name, and half a character is none. */
const UNSAFE_NAME_CHARACTERS = /[<>:"|?*]|\p{Surrogate}/gu;

/** The name as every system can keep it. */
export function safeCopyName(name: string): string {
  const plain = name.replace(UNSAFE_NAME_CHARACTERS, '_').replace(/[. ]+$/, '') || '_';
  const short = shortened(plain);
  return isReservedDeviceName(short) ? shortened(`_${short}`) : short;
}

/** Cut before the extension, by which the computer knows its program. */
function shortened(name: string): string {
  const { stem, extension } = inParts(name);
  const kept = cutBefore(extension, stem);
  return kept === stem ? name : (kept.replace(/[. ]+$/, '') || '_') + extension;
}
