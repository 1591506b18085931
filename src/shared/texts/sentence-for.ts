import type { SpaceShortage } from '../contracts/local-window-contract.ts';
import type { InterfaceLanguage } from '../interface-language.ts';
import { CODE_SENTENCES } from './code-sentences.ts';
import { S } from './sentences.ts';
import { spaceNumbers } from './sizes.ts';
import { fill } from './text-record.ts';

const NO_SPACE_WITH_NUMBERS = S.upgradeNoSpaceNumbers;
const NEWER_VERSION_CODES: readonly string[] = [
  'LOCAL_ENGINE_SCHEMA_NEWER',
  'LOCAL_ENGINE_MADE_BY_NEWER_VERSION',
  'FILE_STORAGE_MADE_BY_NEWER_VERSION',
];
const FATAL = 'fatal:';
/** What the system and the database say of a file that they could not reach, as SQLITE_IOERR_LOCK. */
const OF_A_FILE =
  /^(?:E(?:ACCES|BUSY|IO|NOENT|NOTDIR|PERM|ROFS)|SQLITE_(?:CANTOPEN|IOERR|PERM|READONLY)(?:_[A-Z]+)*)$/;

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
  return (sentence ?? sentenceOfKind(key))[language];
}

export function hasSentence(code: unknown): boolean {
  return typeof code === 'string' && Object.hasOwn(CODE_SENTENCES, code);
}

function sentenceOfKind(key: string) {
  if (key.startsWith('LOCAL_ENGINE_')) return S.engineOther;
  return OF_A_FILE.test(key) ? S.folderRefused : S.unknown;
}

/** Of a local program's own fatal codes only those have words of their own that the person can mend. */
function sentenceKey(code: string): string {
  if (!code.startsWith(FATAL)) return code;
  const own = code.slice(FATAL.length);
  return NEWER_VERSION_CODES.includes(own) || OF_A_FILE.test(own) ? own : 'fatal';
}
