/*
 * Checks a log that appends stamped lines to one file and moves it over the previous one when the
 * next line would exceed the byte limit. The tests work in a fresh temporary folder, except where
 * a set of failing file functions is passed in.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { createBoundedLog, type LogFiles } from '../../../../src/main/local/log/bounded-log.ts';

const now = () => Date.UTC(2026, 0, 1);
const stamped = (line: string) => `2026-01-01T00:00:00.000Z ${line}\n`;
/**
 * A stamp of 24 characters, a blank, five characters and a line feed make 31 bytes, so the limit
 * of three such lines is 93.
 */
const LENGTH = stamped('12345').length;

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kelvora-log-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
});
const current = () => readFileSync(join(folder, 'a.log'), 'utf8');
const previous = () => readFileSync(join(folder, 'b.log'), 'utf8');
const open = (more: object = {}) =>
  createBoundedLog({
    folder,
    file: 'a.log',
    previousFile: 'b.log',
    maxBytes: 3 * LENGTH,
    now,
    ...more,
  });

it('goes on in an earlier file and moves it aside once it is full', () => {
  // The file starts with 32 bytes. One line brings it to 63 and fits; the next would make 94, so
  // the file is moved first and replaces the older one.
  writeFileSync(join(folder, 'a.log'), 'x'.repeat(LENGTH + 1));
  writeFileSync(join(folder, 'b.log'), 'older');
  const log = open();
  log('12345');
  expect(current()).toBe('x'.repeat(LENGTH + 1) + stamped('12345'));
  log('23456');
  expect(previous()).toBe('x'.repeat(LENGTH + 1) + stamped('12345'));
  expect(current()).toBe(stamped('23456'));
});

it('counts bytes, and leaves out a line that could never fit', () => {
  const log = open();
  log('12345');
  // The letter takes two bytes in UTF-8. Its 51 copies make a line of 128 bytes, over the limit,
  // though only 77 characters, which would fit.
  log('א'.repeat(LENGTH + 20));
  log('23456');
  expect(current()).toBe(stamped('12345') + stamped('23456'));
  expect(existsSync(join(folder, 'b.log'))).toBe(false);
});

it('writes nothing without a usable limit', () => {
  open({ maxBytes: Number.POSITIVE_INFINITY })('12345');
  // No size is ever greater than infinity or NaN, so a plain comparison would let the file grow
  // without end.
  open({ maxBytes: Number.NaN })('12345');
  expect(existsSync(join(folder, 'a.log'))).toBe(false);
});

it('begins anew when somebody has removed the full file', () => {
  const log = open();
  // Three lines of 27 bytes make 81, so the next one calls for a move, but the file to be moved is
  // gone.
  for (const line of ['1', '2', '3']) log(line);
  rmSync(join(folder, 'a.log'));
  log('12345');
  expect(current()).toBe(stamped('12345'));
});

it('empties a file that cannot be moved, and never throws', () => {
  let file = '';
  const refuse = () => {
    throw new Error('EBUSY');
  };
  const fs: LogFiles = {
    makeFolder() {},
    size: refuse,
    append: (_, text) => {
      file += text;
    },
    rename: refuse,
    empty() {
      file = '';
    },
  };
  const log = open({ fs });
  // The fourth line would make 108 bytes. Moving fails, so the file is emptied and holds that line
  // alone.
  for (const line of ['1', '2', '3', '4']) log(line);
  expect(file).toBe(stamped('4'));
  expect(() => open({ fs: { ...fs, makeFolder: refuse } })('lost')).not.toThrow();
});
