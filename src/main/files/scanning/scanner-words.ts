type Rule = readonly [pattern: RegExp, by: string | ((found: string) => string)];

const EVERYWHERE: readonly Rule[] = [
  [/\\\\[^\s"<>]+/g, '[path]'],
  [/[a-z]:\\[^\s"<>]*/gi, '[path]'],
  [/https?:\/\/[^\s"<>]+/gi, '[url]'],
  [/\b\d{1,3}(?:\.\d{1,3}){3}\b/g, '[ip]'],
  [/\b(?:S\/N|Serial)\s*(?:[:#]\s*)?[a-z\d-]{4,}/gi, '[serial]'],
  [/\bSN\s*[:#]\s*[A-Za-z\d-]{4,}/g, '[serial]'],
];

/** Where a path may begin. */
const BEFORE = String.raw`(^|[\s"'(=:,[>])`;
const FOLDERS = 'Users|Volumes|private|Applications|Library|System|home|tmp|var|opt';
const ELSEWHERE: readonly Rule[] = [
  // A folder of the person's may have spaces in its name: all that follows goes too.
  [new RegExp(String.raw`${BEFORE}~/[^"'\r\n<>]*`, 'g'), '$1[path]'],
  [new RegExp(String.raw`${BEFORE}/+(?:${FOLDERS})/[^"'\r\n<>]*`, 'g'), '$1[path]'],
  [new RegExp(String.raw`${BEFORE}/[^\s"'<>()[\],;]+`, 'g'), '$1[path]'],
  [/[\w-]+(?:\.[\w-]+)*\.?/g, words => words.replace(/^.+\.local\b\.?/, '[host]')],
];

/** What a scanning program says may name files, computers and devices: no page reads these. */
export function sanitizeScannerErrorDetail(detail: string, platform: NodeJS.Platform): string {
  const scrubbed = replaced(detail, EVERYWHERE).trim();
  return platform === 'win32' ? scrubbed : replaced(scrubbed, ELSEWHERE).trim();
}

function replaced(text: string, rules: readonly Rule[]): string {
  return rules.reduce(
    (text, [pattern, by]) =>
      typeof by === 'string' ? text.replace(pattern, by) : text.replace(pattern, by),
    text,
  );
}
