/** Its memory goes now, and not when the rubbish is next collected; nobody can read it any more. */
export function releaseBuffer(buffer: ArrayBuffer): void {
  try {
    structuredClone(null, { transfer: [buffer] });
  } catch {
    // An engine that cannot take a buffer away lets it go later.
  }
}
