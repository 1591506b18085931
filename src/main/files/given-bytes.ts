import type { Fields } from '../../shared/strict-read.ts';

/** The file that a page sent along; null for none, or too much. A view counts its own bytes only. */
export function givenBytes({ data }: Fields, most: number): Uint8Array | null {
  const bytes =
    data instanceof ArrayBuffer
      ? new Uint8Array(data)
      : ArrayBuffer.isView(data)
        ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
        : null;
  return bytes && bytes.length > 0 && bytes.length <= most ? bytes : null;
}
