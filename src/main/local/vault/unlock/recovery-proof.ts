import { oneOf, parseJson, readRecord, whole } from '../../../../shared/strict-read.ts';

/** When the recovery key was typed, by two clocks. */
interface RecoveryProof {
  readonly atMs: number;
  /** Since the computer's start, which nobody can set. */
  readonly uptimeMs: number;
}

const GOOD_FOR_MS = 600_000;

export function recoveryProofBytes(proof: RecoveryProof): Buffer {
  return Buffer.from(JSON.stringify({ v: 1, ...proof }));
}

/**
 * By both clocks, for each alone can be brought back to that time: the one by setting it, the other
 * by starting the computer anew.
 */
export function isFreshProof(bytes: Uint8Array, now: RecoveryProof): boolean {
  const proof = readRecord(parseJson(bytes), PROOF);
  const isSince = (then: number, at: number) => at >= then && at - then < GOOD_FOR_MS;
  return proof !== null && isSince(proof.atMs, now.atMs) && isSince(proof.uptimeMs, now.uptimeMs);
}

const PROOF = { v: oneOf([1]), atMs: whole(0), uptimeMs: whole(0) };
