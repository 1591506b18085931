import type { SpaceShortage } from '../contracts/local-window-contract.ts';
import type { InterfaceLanguage } from '../interface-language.ts';
import { CODE_SENTENCES } from './code-sentences.ts';
import { S } from './sentences.ts';
import { spaceNumbers } from './sizes.ts';
import { fill } from './text-record.ts';

const UNKNOWN_SENTENCE = S.unknown;
const ENGINE_FALLBACK = S.engineOther;
const NO_SPACE_WITH_NUMBERS = S.upgradeNoSpaceNumbers;
const NEWER_VERSION_CODES: readonly string[] = [
  'LOCAL_ENGINE_SCHEMA_NEWER',
  'LOCAL_ENGINE_MADE_BY_NEWER_VERSION',
  'FILE_STORAGE_MADE_BY_NEWER_VERSION',
];
const FATAL = 'fatal:';

/** Every code gives a sentence; who shows it fills in `{part}` and `{time}`. */
export function sentenceFor(
  code: string,
  language: InterfaceLanguage,
  { space }: { readonly space?: SpaceShortage | null | undefined } = {},
): string {
  const key = sentenceKey(code);
  const numbers = key === 'LOCAL_ENGINE_NO_SPACE' ? spaceNumbers(space, language) : null;
  if (numbers) return fill(NO_SPACE_WITH_NUMBERS[language], { ...numbers });
  const sentence = hasSentence(key) ? CODE_SENTENCES[key] : undefined;
  if (sentence) return sentence[language];
  return (key.startsWith('LOCAL_ENGINE_') ? ENGINE_FALLBACK : UNKNOWN_SENTENCE)[language];
}

export function hasSentence(code: unknown): boolean {
  return typeof code === 'string' && Object.hasOwn(CODE_SENTENCES, code);
}

/** Of a local program's own fatal codes only those that an update mends have words of their own. */
function sentenceKey(code: string): string {
  if (!code.startsWith(FATAL)) return code;
  const own = code.slice(FATAL.length);
  return NEWER_VERSION_CODES.includes(own) ? own : 'fatal';
}
