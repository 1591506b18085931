import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

/**
 * Has Windows examine a copy as it does with what came by mail: answers its result code, or null
 * where it gave none.
 */
export type AskWindows = (file: string, deadlineAtMs: number) => Promise<number | null>;

type AttachmentVerdict =
  'accepted' | 'not-checked' | 'refused' | 'refused-by-settings' | 'not-accepted';

type Verdicts = Readonly<Record<'unchanged' | 'changed', AttachmentVerdict>>;

const NO_ANSWER: Verdicts = { unchanged: 'not-checked', changed: 'not-accepted' };
const BY_RESULT: Readonly<Record<number, Verdicts>> = {
  0: { unchanged: 'accepted', changed: 'not-accepted' },
  // A scanner removed or changed the copy, or the service itself failed.
  2147500037: { unchanged: 'not-checked', changed: 'refused' },
  2148270094: { unchanged: 'refused-by-settings', changed: 'refused-by-settings' },
};

export async function checkAttachment(
  file: string,
  deadlineAtMs: number,
  ask: AskWindows,
): Promise<AttachmentVerdict> {
  const before = await measureFile(file).catch(() => null);
  if (before === null) return 'not-accepted';
  const result = await ask(file, deadlineAtMs).catch(() => null);
  const after = await measureFile(file).catch(() => null);
  const isSame = after?.size === before.size && after.sha256 === before.sha256;
  const verdicts = (result !== null && BY_RESULT[result >>> 0]) || NO_ANSWER;
  return verdicts[isSame ? 'unchanged' : 'changed'];
}

export function mayOpenAfterCheck(verdict: AttachmentVerdict): boolean {
  return verdict === 'accepted' || verdict === 'not-checked';
}

async function measureFile(file: string) {
  const digest = createHash('sha256');
  let size = 0;
  for await (const piece of createReadStream(file)) {
    digest.update(piece);
    size += piece.length;
  }
  return { size, sha256: digest.digest('hex') };
}
