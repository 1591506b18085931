/** After these refusals only a recovery key may bring the installation key back. */
export const LOST_KEY_CODES: readonly string[] = Object.freeze([
  'LOCAL_KEY_UNOPENABLE',
  'LOCAL_KEY_DAMAGED',
  'LOCAL_KEY_MISMATCH',
  'LOCAL_KEY_MISSING',
]);

/** Nothing here can bring the key back, so that every start would end like this one. */
export function isKeyLostForGood({
  phase,
  unavailable,
}: {
  readonly phase: string;
  readonly unavailable: { readonly code: string } | null;
}): boolean {
  return phase === 'unavailable' && LOST_KEY_CODES.includes(unavailable?.code ?? '');
}
