import type { HtmlToPdfOptions } from '../../../../src/shared/contracts/html-to-pdf.ts';
import type { InterfaceLanguage } from '../../../../src/shared/interface-language.ts';
import { nameOutside } from '../../../../src/shared/safe-file-name.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { type Run, runOf } from './runs.ts';

const FONTS = "'Noto Sans', 'Noto Sans Hebrew', 'Noto Sans Arabic', 'Segoe UI', sans-serif";
const MOST_NAME_CHARS = 60;
const WHOLE_WORDS = new RegExp(String.raw`^.{1,${MOST_NAME_CHARS}}(?!\S)`, 'u');

/**
 * What a text looks like on paper; its lines run as they do where it is written. Only on paper that can be
 * fixed: in another program the person writes on in it.
 */
export function textDocument(text: string, lines: 'fixed' | 'free' = 'fixed'): string {
  const direction = ownDirection(text);
  const rows = text.split('\n').map(line => {
    const run = runOf(line, direction);
    return `<p dir="${run.dir}">${lines === 'free' ? escaped(line) : markup(run)}</p>`;
  });
  return `<!doctype html><meta charset="utf-8"><title></title>
<style>
body { margin: 0; font: 11pt/1.5 ${FONTS}; text-align: ${direction.style?.textAlign ?? 'start'}; }
p { min-height: 1.5em; margin: 0; overflow-wrap: anywhere; white-space: pre-wrap; }
</style>${rows.join('')}`;
}

/** The sheet says at its foot when it was made. */
export function sheetOptions(language: InterfaceLanguage, footer: string): HtmlToPdfOptions {
  return {
    marginsPx: { top: 76, right: 76, bottom: 86, left: 76 },
    direction: language === 'en' ? 'ltr' : 'rtl',
    lang: language,
    footer,
    headerFooterStyle: {
      ...{ fontSizePx: 10, lineHeight: 1.2, edgeOffsetPx: 34, minHeightPx: 12 },
      ...{ color: '#666666', fontFamily: FONTS },
    },
  };
}

/** Of the first words that are written there; "" when there are none. */
export function nameOf(text: string): string {
  const [first = ''] = text.trim().split('\n');
  // No path, and none that begins with a dot, which would hide the file.
  const plain = nameOutside(first)
    .replace(/[\s\p{Cc}\p{Cf}/\\:*?"<>|]+/gu, ' ')
    .replace(/^[ .]+/, '');
  return (
    WHOLE_WORDS.exec(plain)?.[0] ?? Array.from(plain).slice(0, MOST_NAME_CHARS).join('')
  ).replace(/[ .]+$/, '');
}

function markup({ dir, parts }: Run): string {
  const inner = parts.map(part => (typeof part === 'string' ? escaped(part) : markup(part)));
  return `<bdo dir="${dir}">${inner.join('')}</bdo>`;
}

function escaped(text: string): string {
  return text.replace(/[&<]/g, sign => (sign === '&' ? '&amp;' : '&lt;'));
}
