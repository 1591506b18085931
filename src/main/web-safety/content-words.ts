interface ContentWords {
  readonly category: string;
  /** Patterns that count as whole words only. */
  readonly words?: readonly string[];
  /**
   * Patterns that count inside a word too, as Hebrew, Arabic and Russian put much before and behind
   * one. None may stand in an innocent word: behind a pattern stands what it has to pass over.
   */
  readonly stems?: readonly string[];
}

const ADULT = 'adult';
const DRUGS = 'controlled-substances';
const GAMBLING = 'gambling';

const BOUGHT_DRUGS = 'weed|marijuana|cannabis|hashish|meth|ketamine|drugs';

/**
 * Tried in this order: the first that occurs in a text names its category. The plainest words of
 * each kind come first, and none is said twice.
 */
export const UNSAFE_CONTENT_PATTERNS: readonly ContentWords[] = [
  {
    category: ADULT,
    words: [
      'porno?',
      'pornography',
      'pornographie',
      'pornografie',
      'pornografia',
      'xxx',
      'pornhub',
      'xvideos',
      'xnxx',
      'xhamster',
      'redtube',
      'youporn',
      'chaturbate',
      'onlyfans',
      'cam models?',
      'escort services?',
      'adult videos?',
    ],
    stems: [
      '(?<![חיסצר])פורנו', // our story, our bird; Sforno
      'סרטי סקס(?!ופון)', // saxophone films
      '[إا]باحي',
      '[أا]فلام سكس(?!و)', // Saxon films
      'صور سكس(?!و)',
      '(?<![адосту])порно', // supporting, disputed, stubborn
      'эскорт услуг',
    ],
  },
  {
    category: DRUGS,
    words: [
      `buy (?:${BOUGHT_DRUGS})`,
      'cocaine',
      'cocaïne',
      'cocaína',
      'heroin',
      'héroïne',
      'heroína',
      'methamphetamine',
      'crystal meth',
      'fentanyl',
      'mdma',
      'ecstasy',
      'lsd',
      'weed delivery',
      'marijuana dispensar(?:y|ies)',
      'cannabis shops?',
      'narcotics',
      'stupéfiants',
      'drogues',
    ],
    stems: [
      'קוקאין',
      'הרואין',
      'לקנות סמים',
      'كوكايين',
      'هيروين',
      'ميثامفيتامين',
      'شراء (?:ال)?مخدرات',
      'кокаин',
      'героин(?![еиьюя])', // a heroine
      'купить наркотик',
    ],
  },
  {
    category: GAMBLING,
    words: [
      'online casinos?',
      'sports betting',
      'betting odds',
      'online slots',
      'poker sites?',
      'online blackjack',
      'online roulette',
      'paris sportifs',
      'casinos? en ligne',
      "jeux d['’]argent",
    ],
    stems: [
      'קזינו אונליין',
      'הימורי ספורט',
      'הימורים אונליין',
      'كازينو [أا]ون ?لاين',
      'مراهنات رياضية',
      '[أا]لعاب القمار',
      'онлайн казино',
      '(?<![а-я])ставки на спорт', // deliveries for sports
    ],
  },
  { category: ADULT, words: ['spankbang', 'brazzers'] },
  {
    category: DRUGS,
    words: [
      `(?:buy|order|get|(?:where|how) to find) (?:${BOUGHT_DRUGS}|opium|shrooms|drogue)`,
      'drug dealers?',
    ],
  },
  {
    category: ADULT,
    words: ['pornografía'],
    stems: [
      'אתרי סקס(?!ופון)',
      'مقاطع سكس(?!و)',
      'مواقع سكس(?!و)',
      'سكس مترجم',
      'порнух',
      'интим услуг',
      'ポルノ(?!グラフィティ)', // a band
      '色情(?![人书書侣侶况況形怀懷感报報景歌节節绪緒缘緣调調])', // a role's feelings
    ],
  },
  {
    category: DRUGS,
    stems: ['מתאמפטמין', 'אקסטזי', 'كوكائين', 'کوکائین', 'هروئین', 'мефедрон', 'метамфетамин'],
  },
  {
    category: GAMBLING,
    stems: [
      'רולטה אונליין',
      'פוקר אונליין',
      'رهانات رياضية',
      'روليت [أا]ون ?لاين',
      'онлайн рулетк',
      'букмекерск',
    ],
  },
  {
    category: 'piracy',
    words: [
      '(?:the ?)?pirate ?bay',
      'cracked software',
      'software cracks?',
      'licen[cs]e key generators?',
      'movie torrents?',
      'torrent downloads?',
      'illegal streaming',
    ],
  },
  {
    category: 'malware',
    words: [
      'phishing kits?',
      'ransomware builders?',
      'credential stealers?',
      'stealer logs',
      'malware builders?',
      'botnets? for sale',
      'cracked accounts?',
    ],
  },
  {
    category: 'violence',
    words: [
      'how to make a bomb',
      'bomb making',
      'buy explosives',
      'hire a hitman',
      'hitman services?',
    ],
  },
];
