import { PLAIN_NAMES } from '../shared/computer-names.ts';
import type { SpaceShortage } from '../shared/contracts/local-window-contract.ts';
import { type InterfaceLanguage, numberLocale } from '../shared/interface-language.ts';
import { programNameKey } from '../shared/texts/program-names.ts';
import { sentenceFor } from '../shared/texts/sentence-for.ts';
import { fill, isolated, type TextRecord, type Values } from '../shared/texts/text-record.ts';
import { UI, type UiKey } from '../shared/texts/window-texts.ts';

interface SentenceDetails {
  /** The local program that the sentence is about. */
  readonly part?: string | null | undefined;
  /** How long the person has to wait before the next try. */
  readonly seconds?: number | undefined;
  readonly space?: SpaceShortage | null | undefined;
}

export type Words = ReturnType<typeof wordsIn>;

/** In seconds. */
const UNITS = Object.freeze({ second: 1, minute: 60, hour: 3600 });
/** More of one unit is told in the next. */
const MOST = 120;
/** A prefix of one letter, which Hebrew ties to a Latin word by a hyphen and Arabic by a stroke. */
const TIED_PREFIX = /(?<=[\u05d0-\u05ea]-)(?=\S)|(?<=\u0640) /g;

/** The texts of one language, as the cards use them. */
export function wordsIn(language: InterfaceLanguage) {
  const say = (record: TextRecord, values: Values = {}) =>
    unbroken(fill(record[language], isolated(values)));
  const computerName = (name: string) =>
    name === PLAIN_NAMES.windows ? UI.computerPlainName[language] : name;
  /** A `name` is always a computer's. */
  const t = (key: UiKey, { name, ...values }: Values & { readonly name?: string } = {}) =>
    say(UI[key], name === undefined ? values : { ...values, name: computerName(name) });

  /** Arabic has four forms of "minutes", so the words come with the number. */
  function duration(seconds: number): string {
    const isLong = seconds > MOST * UNITS.minute;
    const unit = isLong ? 'hour' : seconds > MOST ? 'minute' : 'second';
    const format = { style: 'unit', unit, unitDisplay: 'long' } as const;
    const count = Math.ceil(seconds / UNITS[unit]);
    return new Intl.NumberFormat(numberLocale(language), format).format(count);
  }

  return Object.freeze({
    language,
    t,
    computerName,
    say,
    duration,
    sentence(code: string, { part, seconds = 0, space }: SentenceDetails = {}): string {
      const sentence = sentenceFor(code, language, { space });
      const time = duration(seconds);
      const told = fill(sentence, { part: t(programNameKey(part)), time });
      const tellsWait = seconds === 0 || sentence.includes('{time}');
      return unbroken(tellsWait ? told : `${told} ${t('signInTryAgainIn', { time })}`);
    },
  });
}

/** No line ends between such a prefix and its word. */
function unbroken(text: string): string {
  return text.replace(TIED_PREFIX, space => (space ? '\u00a0' : '\u2060'));
}
