import { sentenceFor } from '../main/local/texts/sentence-for.ts';
import { fill, type TextRecord } from '../main/local/texts/text-record.ts';
import { UI, type UiKey } from '../main/local/texts/window-texts.ts';
import type { InterfaceLanguage } from '../shared/interface-language.ts';
import type { SpaceShortage } from '../shared/local-window-contract.ts';

export type Values = Readonly<Record<string, string>>;

export interface SentenceDetails {
  /** The local program that the sentence is about. */
  readonly part?: string | null | undefined;
  /** How long the person has to wait before the next try. */
  readonly seconds?: number | undefined;
  readonly space?: SpaceShortage | null | undefined;
}

export type Words = ReturnType<typeof wordsIn>;

const PARTS: Readonly<Record<string, UiKey>> = {
  engine: 'partEngine',
  backend: 'partBackend',
  pages: 'partPages',
};
/** Below this a wait is told in seconds. */
const MOST_SECONDS = 120;

/** The texts of one language, as the cards use them. */
export function wordsIn(language: InterfaceLanguage) {
  const say = (record: TextRecord, values: Values = {}) => fill(record[language], isolated(values));
  const t = (key: UiKey, values?: Values) => say(UI[key], values);

  /** At least two, since the tables have no singular; the end comes a moment early. */
  function duration(seconds: number): string {
    if (seconds <= MOST_SECONDS) return t('seconds', { n: String(Math.max(2, seconds)) });
    return t('minutes', { n: String(Math.ceil(seconds / 60)) });
  }

  return Object.freeze({
    language,
    t,
    say,
    duration,
    sentence(code: string, { part, seconds = 0, space }: SentenceDetails = {}): string {
      const sentence = sentenceFor(code, language, { space });
      const time = duration(seconds);
      const told = fill(sentence, { part: t((part && PARTS[part]) || 'partOther'), time });
      const tellsWait = seconds === 0 || sentence.includes('{time}');
      return tellsWait ? told : `${told} ${t('signInTryAgainIn', { time })}`;
    },
  });
}

/** A name or an address keeps its own direction and leaves that of the sentence alone. */
function isolated(values: Values): Values {
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, `\u2068${value}\u2069`]),
  );
}
