import { type Refusal, refused } from '../../shared/coded-error.ts';
import { isRecord, oneOf } from '../../shared/strict-read.ts';

export function isSuccess(answer: unknown): answer is Readonly<Record<string, unknown>> {
  return isRecord(answer) && answer.ok === true;
}

/** What a page learns of a failure: one of the contract's codes, whatever the main side answered. */
export function closedFailure<const Code extends string>(
  answer: unknown,
  codes: readonly Code[],
  fixed: NoInfer<Code>,
): Refusal<Code> {
  const isCode = oneOf(codes);
  return refused(
    isRecord(answer) && answer.ok === false && isCode(answer.code) ? answer.code : fixed,
  );
}
