import { expect, it } from 'vitest';
import { localNames } from '../../../programs/pages/app/radio/local-names.ts';
import { openStations } from '../../../programs/pages/app/radio/stations.ts';
import type { RadioQuery, RadioSearchResult } from '../../../src/shared/contracts/radio.ts';
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';
import { radioStation } from '../../support/radio-station.ts';

const found = (...ids: string[]): RadioSearchResult => ({
  ok: true,
  stations: ids.map(id => radioStation({ id, name: id })),
});

function searchRig(language: InterfaceLanguage = 'en') {
  const clock = manualClock();
  const asked: RadioQuery[] = [];
  const answers: ((result: RadioSearchResult) => void)[] = [];
  const stations = openStations({
    radio: {
      searchStations: (query = {}) =>
        new Promise(resolve => {
          asked.push(query);
          answers.push(resolve);
        }),
    },
    names: localNames(language),
    clock,
  });
  return {
    ...{ stations, clock, asked },
    async answer(place: number, result: RadioSearchResult) {
      answers[place]?.(result);
      await settled();
    },
    ids: () => stations.state().found.map(({ id }) => id),
  };
}

it('keeps what a newer search found when the answer of an older one comes late', async () => {
  const { stations, clock, asked, answer, ids } = searchRig();
  void stations.search();
  await answer(0, found('popular'));
  stations.type('ja');
  stations.type('jazz');
  await clock.advance(299);
  expect(asked).toHaveLength(1);
  await clock.advance(1);
  expect([asked.slice(1), ids()]).toEqual([[{ name: 'jazz' }], ['popular']]);
  stations.type('blues');
  void stations.search();
  stations.type('jazz');
  void stations.search();
  await answer(3, found('Jazz FM'));
  await answer(1, found());
  await answer(2, found());
  expect(ids()).toEqual(['Jazz FM']);
  await answer(4, found('Jazz FM', 'Smooth'));
  expect([ids(), asked.length, clock.waiting]).toEqual([['Jazz FM', 'Smooth'], 5, 0]);
});

it('says what went wrong only when nothing was found, and then asks anew for the same words', async () => {
  const { stations, asked, answer, ids } = searchRig();
  stations.type('one');
  void stations.search();
  await answer(0, found('One'));
  await answer(1, { ok: false, code: 'network' });
  expect([ids(), stations.state().problem]).toEqual([['One'], null]);
  stations.type('two');
  void stations.search();
  await answer(2, { ok: false, code: 'network' });
  expect([ids(), stations.state().problem]).toEqual([[], 'network']);
  void stations.search();
  expect([asked.at(-1), stations.state().problem]).toEqual([{ name: 'two' }, null]);
});

it.each<[language: InterfaceLanguage, words: string, questions: readonly RadioQuery[]]>([
  ['en', ' \t ', [{}]],
  ['en', '...', [{ name: '...' }, { tag: '...' }]],
  ['en', 'guinea bissau', [{ country: 'GW' }, { name: 'guinea bissau' }]],
  ['en', 'smooth  jazz', [{ name: 'smooth jazz' }, { tag: 'smooth jazz' }]],
  ['he', 'ישראל', [{ country: 'IL' }, { name: 'ישראל' }]],
  ['he', 'Germany', [{ country: 'DE' }, { name: 'Germany' }]],
  // With the apostrophe of the keyboard.
  ['he', "צ'כיה", [{ country: 'CZ' }, { name: "צ'כיה" }]],
  ['he', 'מוזיקה קלאסית', [{ name: 'מוזיקה קלאסית' }, { tag: 'classical' }]],
  // Few people write all that belongs above an alif.
  ['ar', 'الاردن', [{ country: 'JO' }, { name: 'الاردن' }]],
  [
    'en',
    'jazz new zealand',
    [{ name: 'jazz new zealand' }, { country: 'NZ', tag: 'jazz' }, { country: 'NZ', name: 'jazz' }],
  ],
])('asks the directory what a person means (%s, %j)', async (language, words, questions) => {
  const { stations, asked, answer } = searchRig(language);
  stations.type(words);
  void stations.search();
  for (const place of questions.keys()) await answer(place, found());
  expect(asked).toEqual(questions);
  expect(stations.state()).toEqual({ found: [], isSearching: false, problem: null });
});
