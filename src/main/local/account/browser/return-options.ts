import {
  type InterfaceLanguage,
  isInterfaceLanguage,
} from '../../../../shared/interface-language.ts';
import { distinctListOf, oneOf, text, whole } from '../../../../shared/strict-read.ts';
import { RETURN_PURPOSES, type ReturnPurpose } from '../../../../shared/texts/return-page-texts.ts';
import type { ReturnAddressHost } from '../account-settings.ts';
import { isErrorValue } from './judge-return.ts';

export interface LoopbackReturnOptions {
  /** What the return must bring back: at least 32 characters that nobody can guess. */
  readonly state: string;
  readonly timeoutMs: number;
  readonly signal?: AbortSignal | undefined;
  /** As it stands in the return address; the listener itself is always on 127.0.0.1. */
  readonly host?: ReturnAddressHost | undefined;
  /** Further members of the return to hand over beside a code. */
  readonly alsoRead?: readonly string[] | undefined;
  readonly maxTargetChars?: number | undefined;
  /** Of the pages; else the shell's own. */
  readonly language?: InterfaceLanguage | undefined;
  readonly purpose?: ReturnPurpose | undefined;
  /** Errors after which the caller opens the browser once more. */
  readonly againOn?: readonly string[] | undefined;
  /** How long after the time-out a late return still reads that nobody waits for it. */
  readonly expiredPageMs?: number | undefined;
}

export const DEFAULT_MAX_TARGET_CHARS = 8192;
const MAX_TARGET_CHARS_CEILING = 65_536;
const ALSO_READ_MAX = 4;
const AGAIN_ON_MAX = 4;
const EXPIRED_PAGE_MAX_MS = 3_600_000;

/** Throws what is wrong with the first option out of form. */
export function checkReturnOptions(options: LoopbackReturnOptions) {
  for (const [option, isRight, otherwise] of RULES) {
    const value = options[option];
    const absent = value === undefined && option !== 'state';
    if (!absent && !isRight(value)) throw new Error(otherwise);
  }
}

type Rule = readonly [keyof LoopbackReturnOptions, (value: unknown) => boolean, string];

const RULES: readonly Rule[] = [
  [
    'state',
    text(Number.POSITIVE_INFINITY, { least: 32 }),
    'A sign-in state of at least 32 characters is required.',
  ],
  ['host', oneOf(['localhost', '127.0.0.1']), 'The return address is localhost or 127.0.0.1.'],
  [
    'alsoRead',
    distinctListOf(text(40, { pattern: /^(?!(?:code|state|error)$)[a-z_]+$/ }), ALSO_READ_MAX),
    'alsoRead names at most four other parameters, each [a-z_]{1,40}.',
  ],
  [
    'maxTargetChars',
    whole(DEFAULT_MAX_TARGET_CHARS, MAX_TARGET_CHARS_CEILING),
    'maxTargetChars is between 8,192 and 65,536.',
  ],
  ['language', isInterfaceLanguage, 'The pages speak he, en or ar.'],
  ['purpose', oneOf(RETURN_PURPOSES), 'The purpose is sign-in or connection.'],
  [
    'againOn',
    distinctListOf(isErrorValue, AGAIN_ON_MAX),
    'againOn names at most four error values.',
  ],
  ['expiredPageMs', whole(0, EXPIRED_PAGE_MAX_MS), 'expiredPageMs is between 0 and an hour.'],
];
