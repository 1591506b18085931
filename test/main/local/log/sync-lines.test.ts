/*
 * Feeds single strings to the sync line reader and checks its verdict, then drives a line keeper
 * and looks at what it let through. The reader says kept, dropped or none. The keeper turns those
 * verdicts into written lines and two counters. Its output goes into an array, so the test can
 * compare the lines, their order and the notices about drops.
 */
import { describe, expect, it } from 'vitest';
import { createSyncLineKeeper } from '../../../../src/main/local/log/sync-line-keeper.ts';
import { readSyncLine } from '../../../../src/main/local/log/sync-lines.ts';

const ESC = '\x1b';

describe('reading a sync line', () => {
  it('finds it in what a logger made of it', () => {
    // Colour codes, a logger prefix, an elapsed time and a carriage return surround this text, and
    // none of them may reach the result.
    const line = 'LOCAL_MAIL_SYNC event=round lane=mail provider=google outcome=ok ms=1200';
    expect(
      readSyncLine(`${ESC}[32m[Nest] 12${ESC}[0m LOG ${line}${ESC}[38;5;3m +15ms${ESC}[39m \r`),
    ).toEqual({
      kind: 'kept',
      line,
    });
  });

  it.each([
    ['event=round', 'kept'],
    ['event=round code=OK reason=not-local', 'kept'],
    ['event=round code=LOCAL_MAIL_429', 'kept'],
    ['event=round code=LOCAL', 'dropped'],
    ['event=round code=LOCAL_mail', 'dropped'],
    ['event=round reason=dana@example.com', 'dropped'],
    ['lane=mail event=round', 'dropped'],
    ['event=round event=round', 'dropped'],
    ['event=round  lane=mail', 'dropped'],
    ['event=round ms=012', 'dropped'],
    ['event=round subject=hello', 'dropped'],
    ['event=round lane=', 'dropped'],
    [
      'event=round lane=mail provider=google outcome=ok state=idle ms=1 found=1 told=1 count=1',
      'dropped',
    ],
    ['hello', 'dropped'],
  ])('"LOCAL_MAIL_SYNC %s" is %s', (fields, kind) => {
    expect(readSyncLine(`LOCAL_MAIL_SYNC ${fields}`).kind).toBe(kind);
  });

  it('takes no other line for one', () => {
    // The longer word merely begins with the marker, so the verdict is none and not dropped.
    expect(readSyncLine('LOCAL_MAIL_SYNCHRONISER event=round')).toEqual({ kind: 'none' });
    expect(readSyncLine('the mail of Dana')).toEqual({ kind: 'none' });
  });
});

it('keeps one program\u2019s lines and tells of dropped ones ever more seldom', () => {
  const written: string[] = [];
  const keeper = createSyncLineKeeper({ fromChild: 'backend', write: line => written.push(line) });
  // The keeper was made for "backend", so this well-shaped line raises neither counter: the totals
  // below stay 1 and 12.
  keeper.take('engine', 'LOCAL_NEW_MAIL event=tell');
  keeper.take('backend', 'LOCAL_NEW_MAIL event=tell');
  // Twelve bad lines bring two notices, at the 1st and the 10th drop; the 11th and 12th only raise
  // the counter.
  for (let line = 0; line < 12; line += 1) keeper.take('backend', 'LOCAL_NEW_MAIL from=dana');
  expect([keeper.kept, keeper.dropped]).toEqual([1, 12]);
  expect(written).toEqual([
    'LOCAL_NEW_MAIL event=tell',
    'sync lines: LOCAL_SYNC_LINE_OUT_OF_SHAPE (1 dropped so far)',
    'sync lines: LOCAL_SYNC_LINE_OUT_OF_SHAPE (10 dropped so far)',
  ]);
});
