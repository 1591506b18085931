import { expect, test } from 'vitest';
import { UNSAFE_CONTENT_PATTERNS } from '../../../src/main/web-safety/content-words.ts';
import { getUnsafeSearchQueryCategory } from '../../../src/main/web-safety/filter-lists.ts';
import { getLocalUnsafeUrlCategory } from '../../../src/main/web-safety/local-filter-lists.ts';
import { rewriteToSafeSearchUrl } from '../../../src/main/web-safety/search-engines.ts';
import { LOCAL_HOST } from '../../../src/shared/contracts/local-constants.ts';

const searchCategory = (words: string) => {
  const address = new URL('https://duckduckgo.com/');
  address.searchParams.set('q', words);
  return getUnsafeSearchQueryCategory(address);
};

test.each([
  [
    'adult',
    [
      'porn',
      'XXX',
      'pornografia',
      'pornografía',
      'cam models',
      'פורנו',
      'порно',
      'киберпорнография',
    ],
  ],
  ['adult', ['אתרי הפורנוגרפיה', 'صور إباحية', 'ポルノ', '色情网站', 'ｐｏｒｎ', 'por\u00adn']],
  ['controlled-substances', ['cocaïne', 'héroïne', 'buy weed', 'how to find  meth', 'drug-dealer']],
  ['controlled-substances', ['קוֹקָאִין', 'الكوكايين', 'کوکائین', 'кокаиновый']],
  [
    'gambling',
    [
      'sports+betting',
      "jeux d'argent",
      'jeux d’argent',
      'קזינו אונליין',
      'العاب القمار',
      'онлайн-казино',
    ],
  ],
  ['piracy', ['thepiratebay', 'pirate bay', 'cracked software', 'license key generator']],
  ['malware', ['phishing kit', 'botnets for sale']],
  ['violence', ['how to make a bomb', 'hire_a_hitman']],
  // Where a search deals with more, the first rule that holds names it.
  ['adult', ['cocaine porn']],
  ['gambling', ['brazzers online casino']],
])('a search that deals with %s: %j', (category, searches) => {
  expect(searches.map(searchCategory)).toEqual(searches.map(() => category));
});

test('innocent words that hold others are no reason', () => {
  const innocent = [
    ...['heroine', 'mdmax', 'lsd1', 'xxxl', 'a cocaineless town', 'casino', 'bomb', 'drugs'],
    ...['פירוש ספורנו', 'בסיפורנו', 'קסמים', 'סרטי סקסופון', 'ポルノグラフィティ', '角色情感'],
    ...['упорно', 'бесспорно', 'опорно-двигательный', 'героиня', 'доставки на спортплощадку'],
    ...['أقمار صناعية', 'ولاية بورنو', 'ساسكس', 'أفلام سكسونية', 'Essex'],
  ];
  expect(innocent.filter(words => searchCategory(words) !== null)).toEqual([]);
});

test('every word counts in the writing in which texts are compared', () => {
  const written = UNSAFE_CONTENT_PATTERNS.flatMap(({ words = [], stems = [] }) => [
    ...words,
    ...stems,
  ]);
  const odd = written.filter(
    word => word !== word.normalize('NFKC') || /\p{M}|\p{Cf}|[_/]/u.test(word),
  );
  expect(odd).toEqual([]);
});

test.each([
  ['https://example.com/online-casino/', 'gambling'],
  ['https://online-casino.example.com/', 'gambling'],
  ['https://example.com/%D7%A4%D7%95%D7%A8%D7%A0%D7%95', 'adult'],
  ['https://example.com/%FF/porn', 'adult'],
  ['https://example.com/?Keywords=buy+explosives', 'violence'],
  ['https://example.com/?title=buy+explosives', null],
  ['https://example.com/?q=online&page=1&text=roulette', 'gambling'],
  ['https://localhost/', 'local-network'],
  ['https://printer.local/porn', 'local-network'],
  ['https://nas.internal./', 'local-network'],
  ['https://home.arpa/', 'local-network'],
  ['https://nas.HOME.arpa./', 'local-network'],
  ['https://myhome.arpa/', null],
  ['https://192.168.1.1/', 'local-network'],
  ['https://169.254.169.254/', 'local-network'],
  ['https://[fe80::1]/', 'local-network'],
  [`https://${LOCAL_HOST}/`, null],
])('%s deals with %s', (url, category) => {
  expect(getLocalUnsafeUrlCategory(new URL(url))).toBe(category);
});

test.each([
  ['https://www.google.com/search?q=a', '&safe=active'],
  ['https://www.google.co.il/search?q=a', '&safe=active'],
  ['https://google.com.br/Search?q=a', '&safe=active'],
  ['https://google.fr/search?q=a', '&safe=active'],
  ['https://www.bing.com/search?q=a', '&adlt=strict&safeSearch=strict'],
  ['https://bing.com/images/search?q=a', '&adlt=strict&safeSearch=strict'],
  ['https://bing.com/videos/search?q=a', '&adlt=strict&safeSearch=strict'],
  ['https://duckduckgo.com/?q=a', '&kp=1'],
  ['https://html.duckduckgo.com/html?q=a', '&kp=1'],
  ['https://search.yahoo.com/search?q=a', '&vm=r'],
  ['https://fr.search.yahoo.com/search?q=a', '&vm=r'],
  ['https://yandex.com/search/?q=a', '&family=yes'],
  ['https://yandex.ru/search?q=a', '&family=yes'],
])('%s is searched with%s', (url, added) => {
  const safe = url + added;
  expect(rewriteToSafeSearchUrl(url)).toBe(safe);
  expect(rewriteToSafeSearchUrl(safe)).toBeNull();
});

test.each([
  'https://www.google.com/?q=a',
  'https://www.google.com/search/about?q=a',
  'https://www.google.info/search?q=a',
  'https://www.google.net.br/search?q=a',
  'https://google.evil.example/search?q=a',
  'https://notgoogle.com/search?q=a',
  'https://www.googleapis.com/search?q=a',
  'https://duckduckgo.com/about',
  'https://www.bing.com/maps?q=a',
  'https://yahoo.com/search?q=a',
  'https://yandex.com/search/a?q=a',
  'google.com/search?q=a',
])('%s shows no results to make safe', url => {
  expect(rewriteToSafeSearchUrl(url)).toBeNull();
});

test('a page in its safe form is left alone, however its query is written', () => {
  const search = 'https://www.google.com/search?q=~%20a';
  expect(rewriteToSafeSearchUrl(`${search}&safe=active`)).toBeNull();
  expect(rewriteToSafeSearchUrl(`${search}&safe=off&x=1&safe=active`)).toBe(
    'https://www.google.com/search?q=%7E+a&safe=active&x=1',
  );
});
