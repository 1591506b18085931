import { sanitizeDisplayText } from './display-text.ts';
import { utf8Text } from './utf8-text.ts';

/** What a block of a station's text says is playing now; null when it says nothing. */
export function parseStreamTitle(block: Uint8Array): string | null {
  // Blocks are filled up with zeros.
  const end = block.indexOf(0);
  const text = decodeMetadataText(end < 0 ? block : block.subarray(0, end));
  const [, title = ''] = STREAM_TITLE.exec(text) ?? [];
  return sanitizeDisplayText(title, ICY_TITLE_MAX_CODE_POINTS) || null;
}

function decodeMetadataText(bytes: Uint8Array): string {
  // Decoded in one go, this runtime would take Latin-1 for it, which has other quotation marks.
  return utf8Text(bytes) ?? new TextDecoder('windows-1252').decode(bytes, { stream: true });
}

const ICY_TITLE_MAX_CODE_POINTS = 256;
/** A title may hold apostrophes, and its end may be missing. */
const STREAM_TITLE = /streamtitle='(.*?)(?:';|'\s*$|$)/is;
