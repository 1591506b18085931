/** Why a name cannot stand, in the words that pages and log lines get. */
export type SafeFileName =
  | { readonly ok: true; readonly filename: string }
  | { readonly ok: false; readonly filename: ''; readonly reason: string };

const RESERVED_WIN32 = /^(?:CON|PRN|AUX|NUL|COM[1-9]|LPT[1-9])$/i;
const MAX_LENGTH = 200;
const MAX_EXTENSION = 16;
const DIRECTION_MARKS = /[\u202a-\u202e\u2066-\u2069\u200e\u200f\u061c]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const CONTROLS = /[\u0000-\u001f\u007f-\u009f]/g;

/** The one rule by which a name from a page or a download becomes the name of a file. */
export function sanitizeIpcFilename(input: unknown): SafeFileName {
  if (typeof input !== 'string' || input === '') return refuse('not a non-empty string');
  const [last = ''] = /[^/\\]*$/.exec(input.normalize('NFKC')) ?? [];
  if (last.includes(':')) return refuse('colon / drive letter not allowed');
  const name = last
    .replace(DIRECTION_MARKS, '')
    .replace(CONTROLS, '')
    .replace(/^[.\s]+|[.\s]+$/g, '');
  if (name === '') return refuse('empty after sanitize');
  const { stem, extension } = partsOf(name);
  if (RESERVED_WIN32.test(stem)) {
    return refuse(`reserved Windows device name (${stem.toUpperCase()})`);
  }
  if (name.length <= MAX_LENGTH) return { ok: true, filename: name };
  const kept = extension.length <= MAX_EXTENSION ? extension : '';
  const cut = kept === '' ? name : stem;
  return { ok: true, filename: cut.slice(0, MAX_LENGTH - kept.length) + kept };
}

function partsOf(name: string) {
  const dot = name.lastIndexOf('.');
  return dot > 0
    ? { stem: name.slice(0, dot), extension: name.slice(dot) }
    : { stem: name, extension: '' };
}

function refuse(reason: string): SafeFileName {
  return { ok: false, filename: '', reason };
}
