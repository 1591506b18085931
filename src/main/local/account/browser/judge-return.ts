import { type RawHeaders, single } from '../../../../shared/raw-headers.ts';
import { sameSecret } from '../../../../shared/secret-bytes.ts';
import { text } from '../../../../shared/strict-read.ts';

/** What the browser brought back. */
export type Returned =
  | {
      readonly kind: 'code';
      readonly code: string;
      /** The further members asked for, as far as they came. */
      readonly also?: Readonly<Record<string, string>>;
    }
  | { readonly kind: 'error'; readonly error: string };

/** What a caller tells of an error that it doesn't know: nothing that a browser said is passed on. */
export const RETURN_ERROR_UNKNOWN = 'error-unknown';

export interface ReturnRequest {
  readonly method: string | undefined;
  readonly target: string;
  readonly headers: RawHeaders;
}

interface ReturnExpected {
  readonly state: string;
  /** Host and port as they stand in the return address. */
  readonly authority: string;
  readonly alsoRead: readonly string[];
  readonly maxTargetChars: number;
}

/** RFC 6749's characters for an error value. */
export const isErrorValue = text(64, { pattern: /^[ !#-[\]-~]*$/ });
const isReturnedCode = text(4096, { pattern: /^[!-~]*$/ });
const MAX_PARAMETERS = 32;

/** Any page can send a request to this computer: only the browser's own return passes, else null. */
export function judge(request: ReturnRequest, expected: ReturnExpected): Returned | null {
  const { method, target, headers } = request;
  const isNavigation =
    method === 'GET' &&
    single(headers, 'host')?.toLowerCase() === expected.authority &&
    single(headers, 'origin') === undefined &&
    isUnsaidOr('navigate', single(headers, 'sec-fetch-mode')) &&
    isUnsaidOr('document', single(headers, 'sec-fetch-dest'));
  const isAnswer =
    target.length <= expected.maxTargetChars && target.startsWith('/?') && !target.includes('#');
  return isNavigation && isAnswer ? readReturned(target.slice(2), expected) : null;
}

/** Older browsers don't say how an address is opened. */
function isUnsaidOr(expected: string, value: string | null | undefined): boolean {
  return value === undefined || value === expected;
}

function readReturned(query: string, { state, alsoRead }: ReturnExpected): Returned | null {
  const given = [...new URLSearchParams(query)];
  const members = new Map(given);
  if (members.size > MAX_PARAMETERS || members.size < given.length) return null;
  if (!sameSecret(members.get('state') ?? '', state)) return null;
  const [code, error] = [members.get('code'), members.get('error')];
  if (error === undefined && isReturnedCode(code)) {
    if (alsoRead.length === 0) return { kind: 'code', code };
    const also = Object.fromEntries(given.filter(([name]) => alsoRead.includes(name)));
    return { kind: 'code', code, also: Object.freeze(also) };
  }
  return code === undefined && isErrorValue(error) ? { kind: 'error', error } : null;
}
