import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type {
  RadioQuery,
  RadioSearchCode,
  RadioStation,
} from '../../../../src/shared/contracts/radio.ts';
import { type Clock, settledStep } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';
import type { LocalNames } from './local-names.ts';

interface StationsState {
  readonly found: readonly RadioStation[];
  /** Until the first of them are found; those found before still stand there. */
  readonly isSearching: boolean;
  readonly problem: RadioSearchCode | null;
}

interface StationsPorts {
  readonly radio: Pick<PageBridge['radio'], 'searchStations'>;
  readonly names: Pick<LocalNames, 'countryCalled' | 'tagFor'>;
  readonly clock: Clock;
}

export type Stations = ReturnType<typeof openStations>;

/** Whoever types on does not want an answer yet. */
const PAUSE_MS = 300;

/** The stations that the person looks for; before they look, those that most people hear. */
export function openStations({ radio, names, clock }: StationsPorts) {
  const state = shownValue<StationsState>({ found: [], isSearching: true, problem: null });
  let typed = '';
  let asked: string | null = null;
  let newest = {};
  const pause = settledStep(clock, PAUSE_MS, () => void search());

  async function search() {
    pause.cancel();
    const words = typed.replace(/[\s\p{Cc}]+/gu, ' ').trim();
    if (words === asked && state.now().problem === null) return;
    asked = words;
    const own = {};
    newest = own;
    state.become({ ...state.now(), isSearching: true, problem: null });
    const found = new Map<string, RadioStation>();
    const show = (problem: RadioSearchCode | null = null) =>
      state.become({ found: [...found.values()], isSearching: false, problem });
    for (const question of questionsOf(words, names)) {
      const answer = await radio.searchStations(question);
      // The program answers only the newest search of a window.
      if (newest !== own) return;
      // What was found is worth more than what was not.
      if (!answer.ok) return found.size === 0 ? show(answer.code) : undefined;
      for (const station of answer.stations) found.set(station.id, station);
      if (found.size > 0) show();
    }
    if (found.size === 0) show();
  }

  return Object.freeze({
    state: state.now,
    onChange: state.onChange,
    typed: () => typed,
    type(words: string) {
      typed = words;
      pause.later();
    },
    /** At once. */
    search,
  });
}

/** In their order: a name, a country or a style, and also a name or a style within a country. */
function questionsOf(
  words: string,
  { countryCalled, tagFor }: StationsPorts['names'],
): readonly RadioQuery[] {
  if (words === '') return [{}];
  const whole = countryCalled(words);
  if (whole !== null) return [{ country: whole }, { name: words }];
  const parts = words.split(' ');
  for (let count = parts.length - 1; count > 0; count -= 1) {
    for (const at of [parts.length - count, 0]) {
      const country = countryCalled(parts.slice(at, at + count).join(' '));
      const rest = [...parts.slice(0, at), ...parts.slice(at + count)].join(' ');
      if (country !== null)
        return [{ name: words }, { country, tag: tagFor(rest) }, { country, name: rest }];
    }
  }
  return [{ name: words }, { tag: tagFor(words) }];
}
