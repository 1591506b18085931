/*
 * Checks that a secret is removed from a program's output in whatever common form it is printed.
 * The scrubber learns the bytes and replaces their printed forms in a text. The collector uses it
 * on output that arrives in chunks, holding back what could be the beginning of a secret, and
 * hands out lines to a listener and a list. Flushing releases what is still held when the program
 * ends.
 */
import { createHash } from 'node:crypto';
import { inspect } from 'node:util';
import { describe, expect, it } from 'vitest';
import { ScrubbedLineCollector } from '../../../../../src/main/local/log/scrubber/scrubbed-line-collector.ts';
import { SecretScrubber } from '../../../../../src/main/local/log/scrubber/secret-scrubber.ts';
import { effort } from '../../../../support/effort.ts';

/**
 * A digest of fixed text gives the same 32 bytes in every run, so a failing cut can be repeated.
 */
const SECRET = createHash('sha256').update('a secret').digest();
const HEX = SECRET.toString('hex');
const LIST = [...SECRET].join(', ');

const scrubberFor = (...secrets: Uint8Array[]) => {
  const scrubber = new SecretScrubber();
  for (const secret of secrets) scrubber.addSecret(secret);
  return scrubber;
};

/**
 * The tests below run over all these forms. In base64, 32 bytes take 44 characters with a single
 * fill sign, so one replacement removes it.
 */
const PRINTED = [
  ['hexadecimal', HEX],
  ['hexadecimal in capitals', HEX.toUpperCase()],
  ['base64', SECRET.toString('base64')],
  ['base64 without its fill', SECRET.toString('base64').replace('=', '')],
  ['base64url', SECRET.toString('base64url')],
  ['a debug print of the bytes', inspect(SECRET)],
  ['a list', `[${LIST}]`],
  ['a list over several lines', inspect(new Uint8Array(SECRET))],
  ['a list within quotation marks, as a sentence ends', `"${LIST}".`],
  ['a list before a full stop', `${LIST}.`],
  ['an object with numbered members', JSON.stringify({ ...SECRET })],
  ['the same with blanks', JSON.stringify({ ...SECRET }, null, 2)],
  ['a debug print of such an object', inspect({ ...SECRET })],
] as const;

describe('a secret in what a program prints', () => {
  it.each(PRINTED)('is removed as %s', (_, printed) => {
    const scrubber = scrubberFor(SECRET);
    expect(scrubber.containsSecret(`a ${printed} b`)).toBe(true);
    const scrubbed = scrubber.scrub(`a ${printed} b`);
    // A form must go as a whole: several marks would mean that it was found in fragments, with
    // separators left between them.
    expect(scrubbed.match(/\[redacted\]/g)).toHaveLength(1);
    expect(scrubber.containsSecret(scrubbed)).toBe(false);
  });

  it.each(PRINTED)('never leaks as %s, wherever a chunk ends', (_, printed) => {
    const scrubber = scrubberFor(SECRET);
    const text = `a ${printed} b\n`;
    const whole = scrubber.scrub(text).trimEnd();
    // Every position gets its own collector, so nothing held from one cut can affect the next. The
    // text ends in a line feed, which completes the last line without a flush.
    for (let cut = 1; cut < text.length; cut += 1) {
      const lines: string[] = [];
      const collector = new ScrubbedLineCollector(scrubber, { onLine: line => lines.push(line) });
      collector.push(text.slice(0, cut), 'stdout');
      collector.push(text.slice(cut), 'stdout');
      // Of a base64 text the fill may stay, which tells nothing.
      expect(lines.join('\n').replace(']=', ']')).toBe(whole);
    }
  });

  it.each(PRINTED)('never leaks as %s when the program ends within it', (_, printed) => {
    const scrubber = scrubberFor(SECRET);
    // Line feeds are taken out because the collected lines are joined without them further down.
    const [before = ''] = scrubber.scrub(`a ${printed}`).replaceAll('\n', '').split('[redacted]');
    // Starts at half of the form, or at 60 characters for long ones: hexadecimal has 64, so cuts
    // begin at 32. From there a broken-off beginning has to be recognised by the flush.
    for (let cut = Math.min(60, printed.length / 2); cut < printed.length; cut += 1) {
      const collector = new ScrubbedLineCollector(scrubber);
      collector.push(`a ${printed.slice(0, cut)}`);
      collector.flush();
      const [told, after] = collector.lines().join('').split('[redacted]');
      expect(told).toBe(before);
      // Punctuation may remain behind the mark, but no digit or letter of the secret.
      expect(after).not.toMatch(/\w/);
    }
  });

  it('does not leak through a short line length either, as long as its beginning is held', () => {
    const scrubber = scrubberFor(SECRET);
    const text = `${'x'.repeat(300)}${HEX}${'y'.repeat(300)}`;
    // The secret fills positions 300 to 363, so the cuts run from just before it to just after it.
    // Lines of at most 100 characters force text out early, which must not split the secret
    // unnoticed.
    for (let cut = 300; cut <= 364; cut += 1) {
      const collector = new ScrubbedLineCollector(scrubber, { maxLineLength: 100 });
      collector.push(text.slice(0, cut));
      collector.push(text.slice(cut));
      collector.flush();
      expect(collector.lines().join('')).toBe(text.replace(HEX, '[redacted]'));
    }
  });

  it('is not learned when it is shorter than 8 bytes', () => {
    expect(scrubberFor(SECRET.subarray(0, 7)).containsSecret(`${LIST} ${HEX}`)).toBe(false);
  });

  it('outlives the wiping of the bytes it was learned from', () => {
    const given = Buffer.from(SECRET);
    const scrubber = scrubberFor(given);
    // The owner may wipe its buffer after handing it over, so the scrubber must not depend on
    // those bytes later.
    given.fill(0);
    expect(scrubber.scrub(LIST)).toBe('[redacted]');
  });
});

describe('a program\u2019s lines', () => {
  const collected = (chunks: readonly (string | Uint8Array)[], secrets: Uint8Array[] = []) => {
    const collector = new ScrubbedLineCollector(scrubberFor(...secrets));
    for (const chunk of chunks) collector.push(chunk);
    return collector;
  };

  it('wait while a list could still become a secret, and are given out unchanged', () => {
    // Two numbers of the secret and a comma could go on in the next line, so even a finished line
    // is held. The words that follow settle it, and both lines come out as they were.
    const collector = collected([`${SECRET[0]}, ${SECRET[1]},\n`], [SECRET]);
    expect(collector.lines()).toEqual([]);
    collector.push('and so on\n');
    expect(collector.lines()).toEqual([`${SECRET[0]}, ${SECRET[1]},`, 'and so on']);
  });

  // At the end of the output, three matching numbers are still taken for chance, while four are
  // removed.
  it.each([
    [3, [...SECRET.subarray(0, 3)].join(',')],
    [4, '[redacted]'],
  ])('that end in the first %i bytes of a secret', (count, line) => {
    const collector = collected([[...SECRET.subarray(0, count)].join(',')], [SECRET]);
    collector.flush();
    expect(collector.lines()).toEqual([line]);
  });

  // Without a line feed, 10,000 characters come out as 4,096, 4,096 and 1,808, with nothing lost.
  // A finished line of 5,000 is instead shortened to 4,096 and three dots.
  it('are given out in pieces when they never end', () => {
    expect(
      collected(['x'.repeat(10_000)])
        .lines()
        .map(line => line.length),
    ).toEqual([4096, 4096, 1808]);
    expect(collected([`${'x'.repeat(5_000)}\n`]).lines()).toEqual([`${'x'.repeat(4096)}...`]);
  });

  it('keep characters that a chunk\u2019s end cuts, each stream for itself', () => {
    const bytes = Buffer.from('שלום\r\n');
    const collector = new ScrubbedLineCollector(scrubberFor(), { maxLines: 2 });
    // Three bytes end in the middle of the second letter, since each takes two. The half must wait
    // while the other stream writes, and a decoder shared by both would garble it. With room for
    // two lines, "one" is dropped.
    collector.push(bytes.subarray(0, 3), 'stdout');
    collector.push('one\ntwo\n', 'stderr');
    collector.push(bytes.subarray(3), 'stdout');
    expect(collector.lines()).toEqual(['two', 'שלום']);
  });

  it('survive a listener that throws', () => {
    const collector = new ScrubbedLineCollector(scrubberFor(), {
      // The error must not reach the code that pushes output, nor keep the second line from being
      // collected.
      onLine() {
        throw new Error();
      },
    });
    collector.push('one\ntwo\n');
    expect(collector.lines()).toEqual(['one', 'two']);
  });
});

it.each(['1,', '"1" ', ' ', '1 ', 'x'])('stays quick on a line of nothing but %j', part => {
  // Each secret repeats one byte value, from 1 to 20, so a line of nothing but "1," looks like the
  // beginning of the first one at every number.
  const secrets = Array.from({ length: 20 }, (_, at) => Buffer.alloc(32, at + 1));
  const collect = (line: string) => {
    const collector = new ScrubbedLineCollector(scrubberFor(...secrets));
    collector.push(`${line}\n`);
    collector.flush();
  };
  expect(effort(part.repeat(20_000), collect)).toBeLessThan(100);
});
