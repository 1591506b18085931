const VERSION = /^[A-Za-z0-9][A-Za-z0-9.+-]{0,39}$/;

/** Names this exact build in a few characters, for people who report a fault. */
export function localBuildMark(input: {
  readonly manifestDigest?: string | undefined;
  readonly mainProgramSha256?: string | undefined;
}): string {
  const manifest = hexHead(input.manifestDigest, 8) || 'dev';
  const program = hexHead(input.mainProgramSha256, 4);
  return program === '' ? manifest : `${manifest}.${program}`;
}

function shownVersion(version: unknown): string {
  return typeof version === 'string' && VERSION.test(version) ? version : '';
}

export function localBuildLabel(productName: string, version: unknown, mark: string): string {
  return [productName, shownVersion(version), `(${mark})`].filter(part => part !== '').join(' ');
}

/** Differs from the kept one at the first run of a newly installed or updated build. */
export function localBuildName(version: unknown, mark: string): string {
  return `${shownVersion(version) || '0'}+${mark}`;
}

function hexHead(value: unknown, length: number): string {
  if (typeof value !== 'string') return '';
  const hex = value.trim().toLowerCase();
  return /^[0-9a-f]+$/.test(hex) && hex.length >= length ? hex.slice(0, length) : '';
}
