/**
 * Lets a stream of MP3 or AAC begin with a whole frame. Stations let their listeners in anywhere, and
 * from the middle of a frame the engine listens for seconds before it knows the format, or gives up.
 */
export function fromFirstFrame(
  contentType: string,
): (pieces: readonly Uint8Array[]) => readonly Uint8Array[] {
  let held: Uint8Array | null = FRAMED_TYPE.test(contentType) ? new Uint8Array() : null;
  return pieces => {
    if (held === null) return pieces;
    const heard: Uint8Array = Buffer.concat([held, ...pieces]);
    const start = heard.findIndex((_, at) => areFramesAt(heard, at));
    const isDecided = start >= 0 || heard.length >= MOST_HELD;
    held = isDecided ? null : heard;
    return isDecided ? [heard.subarray(Math.max(0, start))] : [];
  };
}

/** Any bytes may look like the head of a frame, but not again where that frame would end. */
function areFramesAt(bytes: Uint8Array, start: number): boolean {
  let at = start;
  for (let count = 0; count < FRAMES_IN_A_ROW; count += 1) {
    const length = frameLengthAt(bytes, at);
    if (length === 0) return false;
    at += length;
  }
  return true;
}

/** 0 where no frame begins. */
function frameLengthAt(bytes: Uint8Array, at: number): number {
  if (bytes[at] !== 0xff) return 0;
  const [kind = 0, rates = 0, high = 0, middle = 0, low = 0] = bytes.subarray(at + 1, at + 6);
  const isAac = (kind & 0xf6) === 0xf0;
  if (isAac) return ((high & 3) << 11) | (middle << 3) | (low >>> 5);
  const version = MP3_VERSIONS.get(kind & 0xfe);
  const kilobits = version?.kilobits[rates >>> 4];
  const hertz = version?.hertz[(rates >>> 2) & 3];
  if (!version || !kilobits || !hertz) return 0;
  const padding = (rates >>> 1) & 1;
  return Math.floor((version.samples * kilobits * 125) / hertz) + padding;
}

/** Any other stream begins with what the engine must know, and passes as it is. */
const FRAMED_TYPE = /mpeg|mp3|aac/;
const HIGH_KILOBITS = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const LOW_KILOBITS = [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160];
/** By the second byte of a frame, whose last bit says something else. */
const MP3_VERSIONS = new Map([
  [0xfa, { samples: 1152, kilobits: HIGH_KILOBITS, hertz: [44_100, 48_000, 32_000] }],
  [0xf2, { samples: 576, kilobits: LOW_KILOBITS, hertz: [22_050, 24_000, 16_000] }],
  [0xe2, { samples: 576, kilobits: LOW_KILOBITS, hertz: [11_025, 12_000, 8000] }],
]);
const FRAMES_IN_A_ROW = 3;
/** Several frames of the highest quality; the engine begins with more than that anyway. */
const MOST_HELD = 8192;
