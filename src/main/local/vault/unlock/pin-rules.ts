import { type Outcome, refused } from '../../../../shared/coded-error.ts';
import { plainPin } from '../../../../shared/plain-pin.ts';

type PinRuleCode =
  'LOCAL_PIN_CHARACTERS' | 'LOCAL_PIN_TOO_SHORT' | 'LOCAL_PIN_TOO_LONG' | 'LOCAL_PIN_TOO_SIMPLE';

const PIN_LENGTH = Object.freeze({ least: 6, most: 64 });
/** Typed text beyond this is never normalised or hashed. */
const MAX_TYPED_CHARACTERS = 1024;

/** What a new PIN must keep to. */
export function checkPinRules(pin: unknown): Outcome<{ readonly normalized: string }, PinRuleCode> {
  if (typeof pin !== 'string') return refused('LOCAL_PIN_CHARACTERS');
  if (pin.length > MAX_TYPED_CHARACTERS) return refused('LOCAL_PIN_TOO_LONG');
  if (/\p{Cs}/u.test(pin)) return refused('LOCAL_PIN_CHARACTERS');
  const normalized = plainPin(pin);
  const characters = [...normalized];
  if (characters.length < PIN_LENGTH.least) return refused('LOCAL_PIN_TOO_SHORT');
  if (characters.length > PIN_LENGTH.most) return refused('LOCAL_PIN_TOO_LONG');
  if (FORBIDDEN_CHARACTERS.test(normalized) || normalized.trim() !== normalized) {
    return refused('LOCAL_PIN_CHARACTERS');
  }
  if (isTooSimple(characters)) return refused('LOCAL_PIN_TOO_SIMPLE');
  return { ok: true, normalized };
}

/**
 * The form in which a PIN is hashed, and those of one that was set while its digits and quotation marks
 * still counted as they were typed; none for what was never a PIN.
 */
export function hashedForms(typed: unknown): readonly string[] {
  if (typeof typed !== 'string' || typed.length > MAX_TYPED_CHARACTERS) return [];
  const plain = plainPin(typed);
  const hebrew = plain.replaceAll('"', '״').replaceAll("'", '׳');
  return [...new Set([plain, hebrew, typed.normalize('NFKC')])];
}

/** Control, formatting, private and unassigned characters and line separators. */
const FORBIDDEN_CHARACTERS = /[\p{Cc}\p{Cf}\p{Co}\p{Cn}\p{Zl}\p{Zp}]/u;

/** One to three characters repeated, or digits that count up or down; letters in order may pass. */
function isTooSimple(characters: readonly string[]): boolean {
  return [1, 2, 3].some(length => repeats(characters, length)) || countsInSteps(characters);
}

function repeats(characters: readonly string[], length: number): boolean {
  return (
    characters.length % length === 0 &&
    characters.length >= 2 * length &&
    characters.every((character, at) => character === characters[at % length])
  );
}

function countsInSteps(characters: readonly string[]): boolean {
  if (!characters.every(character => /^\p{Nd}$/u.test(character))) return false;
  const points = characters.map(character => character.codePointAt(0) ?? 0);
  const steps = points.slice(1).map((point, at) => point - (points[at] ?? 0));
  return [1, -1].some(step => steps.every(taken => taken === step));
}
