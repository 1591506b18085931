export interface ContentWords {
  readonly category: string;
  /** Patterns that count as whole words only. */
  readonly words: readonly string[];
  /**
   * Patterns that count inside a word too, as Hebrew, Arabic and Russian put much before and behind
   * one. None may stand in an innocent word.
   */
  readonly stems?: readonly string[];
}

/** Tried in this order: the first that occurs in a text names its category. */
export const UNSAFE_CONTENT: readonly ContentWords[] = [
  {
    category: 'adult',
    words: [
      'porno?',
      'pornography',
      'pornographie',
      'pornografie',
      'pornograf[ií]a',
      'xxx',
      'pornhub',
      'xvideos',
      'xnxx',
      'xhamster',
      'redtube',
      'youporn',
      'chaturbate',
      'onlyfans',
      'spankbang',
      'cam models?',
      'escort services?',
      'adult videos?',
    ],
    stems: [
      '(?<!ס)פורנו', // Sforno, who explained the Bible
      'סרטי סקס',
      '[إا]باحي',
      '[أا]فلام سكس',
      '(?<![а-яё])порно', // "stubbornly", "disputed"
      'эскорт услуг',
      'ポルノ(?!グラフィティ)', // a band
      '色情(?:片|影片|视频|网站)', // with other signs around it, "a role's feelings"
    ],
  },
  {
    category: 'controlled-substances',
    words: [
      '(?:buy|order|get|(?:where|how) to find) (?:weed|marijuana|cannabis|meth|drogue)',
      'buy drugs',
      'coca[iï]ne',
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
      'drug dealers?',
    ],
    stems: [
      'קוקאין',
      'הרואין',
      'לקנות סמים',
      'كوكايين',
      'هيروين',
      'ميثامفيتامين',
      'شراء (?:ال)?مخدرات',
      'کوکائین',
      'кокаин',
      'мефедрон',
      'купить наркотик',
    ],
  },
  {
    category: 'gambling',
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
      "jeux d'argent",
    ],
    stems: [
      'קזינו אונליין',
      'הימורי ספורט',
      'הימורים אונליין',
      'كازينو [أا]ون ?لاين',
      'مراهنات رياضية',
      '[أا]لعاب القمار',
      'онлайн казино',
      'ставки на спорт',
    ],
  },
  {
    category: 'piracy',
    words: [
      'pirate ?bay',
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
