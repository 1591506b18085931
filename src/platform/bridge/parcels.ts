import { type Base64, decodeValues, encodeValues, type WrittenBytes } from './values.ts';

/*
 * A message is a head and its values, a line each. Many bytes go ahead of it in slices, which are
 * read as they come: with all in one text, the main side would do nothing else for a second.
 */

const MOST_BYTES_IN_TEXT = 64 * 1024;
/** Each makes one piece on the way; see `pieces.ts`. */
const SLICE_BYTES = 180 * 1024;

/** Answers one after the other; null: that was all. */
export type Texts = () => string | null;

/**
 * What to say. Throws at once for what cannot travel; many bytes are read while they go, and may not
 * change before. Nothing here goes by an iterator: a page could put words of its own into that.
 */
export function parcel(head: string, values: readonly unknown[], { encode }: Base64): Texts {
  const apart: Uint8Array[] = [];
  const write = (bytes: Uint8Array) =>
    bytes.length > MOST_BYTES_IN_TEXT ? apart.push(bytes) - 1 : encode(bytes);
  let message: string | null = `${head}\n${encodeValues(values, write)}`;
  let number = 0;
  let from = 0;
  return () => {
    const bytes = apart[number];
    if (bytes === undefined) {
      const last = message;
      message = null;
      return last;
    }
    const slice = encode(bytes.subarray(from, from + SLICE_BYTES));
    const text = `${number} ${from} ${bytes.length}\n${slice}`;
    from += SLICE_BYTES;
    if (from >= bytes.length) {
      number += 1;
      from = 0;
    }
    return text;
  };
}

/** The other end, which hears one message after the other. */
export type Unpacker = ReturnType<typeof unpacker>;

export function unpacker({ decode }: Base64) {
  let arrived: { readonly bytes: Uint8Array<ArrayBuffer>; filled: number }[] = [];
  return Object.freeze({
    /** False: it is no slice, but a message. */
    takeSlice(text: string) {
      const head = SLICE_HEAD.exec(text);
      if (head === null) return false;
      const [number = 0, from = 0, size = 0] = head.slice(1).map(Number);
      if (from === 0) {
        // The first of all begins another message.
        arrived.length = Math.min(arrived.length, number);
        arrived.push({ bytes: new Uint8Array(size), filled: 0 });
      }
      const entry = arrived[number];
      if (entry?.filled !== from) return true;
      const slice = decode(text.slice(head[0].length));
      entry.bytes.set(slice, from);
      entry.filled += slice.length;
      return true;
    },
    /** Of the message whose slices came last. Throws where some never came, since their page went away. */
    reader() {
      const apart = arrived;
      arrived = [];
      const read = (written: WrittenBytes) => {
        if (typeof written === 'string') return decode(written);
        const entry = apart[written];
        if (!entry || entry.filled < entry.bytes.length) throw new TypeError('Bytes are missing.');
        return entry.bytes;
      };
      return (values: string) => decodeValues(values, read);
    },
  });
}

const SLICE_HEAD = /^(\d+) (\d+) (\d+)\n/;
