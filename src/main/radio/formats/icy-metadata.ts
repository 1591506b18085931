/** After how many bytes of sound a station puts a block of text into its stream. */
export type IcyMetaint =
  | { readonly kind: 'absent' }
  | { readonly kind: 'invalid' }
  | { readonly kind: 'interval'; readonly bytes: number };

export function parseIcyMetaint(raw: string | undefined): IcyMetaint {
  if (raw === undefined) return { kind: 'absent' };
  const text = raw.trim();
  const bytes = Number(text);
  const isInterval = /^\d{1,7}$/.test(text) && bytes >= ICY_MIN_METAINT && bytes <= ICY_MAX_METAINT;
  return isInterval ? { kind: 'interval', bytes } : { kind: 'invalid' };
}

/** Takes the text out of one stream, wherever its chunks begin and end. */
export function icyMetadataStripper(metaint: number, onMetadata: (block: Uint8Array) => void) {
  if (!Number.isInteger(metaint) || metaint < 1 || metaint > ICY_MAX_METAINT) {
    throw new RangeError(`icy-metaint out of range: ${metaint}`);
  }
  let audioLeft = metaint;
  let block: Uint8Array | null = null;
  let filled = 0;

  return Object.freeze({
    /** Answers the sound of a chunk as views into it, and tells each block that ends with it. */
    push(chunk: Uint8Array) {
      const audio: Uint8Array[] = [];
      for (let at = 0; at < chunk.length; ) {
        if (audioLeft > 0) {
          const sound = chunk.subarray(at, at + audioLeft);
          audio.push(sound);
          audioLeft -= sound.length;
          at += sound.length;
        } else if (block === null) {
          const length = (chunk[at] ?? 0) * LENGTH_UNIT;
          at += 1;
          if (length === 0) audioLeft = metaint;
          else block = new Uint8Array(length);
          filled = 0;
        } else {
          const part = chunk.subarray(at, at + block.length - filled);
          block.set(part, filled);
          filled += part.length;
          at += part.length;
          if (filled < block.length) continue;
          const full = block;
          block = null;
          audioLeft = metaint;
          onMetadata(full);
        }
      }
      return audio;
    },
  });
}

const ICY_MIN_METAINT = 1024;
const ICY_MAX_METAINT = 1024 * 1024;
/** One byte before each block says its length in these. */
const LENGTH_UNIT = 16;
