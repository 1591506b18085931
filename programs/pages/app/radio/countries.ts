const LETTERS = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'];

export type Countries = ReturnType<typeof countriesIn>;

/** Countries as the person names them, in their own language or in English. */
export function countriesIn(language: string) {
  const shown = new Intl.DisplayNames(language, { type: 'region' });
  let codes: ReadonlyMap<string, string> | null = null;
  return Object.freeze({
    nameOf: (code: string) => shown.of(code) ?? code,
    /** Null when no country is called so. */
    codeOf(name: string): string | null {
      codes ??= codesByName([language, 'en']);
      return codes.get(plain(name)) ?? null;
    },
  });
}

function codesByName(languages: readonly string[]): ReadonlyMap<string, string> {
  const codes = LETTERS.flatMap(first => LETTERS.map(second => first + second))
    // A country that is no more has the name of the one that took its place.
    .filter(code => new Intl.Locale(`und-${code}`).region === code);
  const styles = ['long', 'short'] as const;
  const names = languages.flatMap(language =>
    styles.map(
      style => new Intl.DisplayNames(language, { type: 'region', style, fallback: 'none' }),
    ),
  );
  return new Map(names.flatMap(names => codes.map(code => [plain(names.of(code) ?? ''), code])));
}

/** As people type: without accents and points, in small letters. */
function plain(name: string): string {
  return name.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();
}
