/*
 * Checks how a build is marked and named from its digests and version, and how box text gets its
 * direction marks.
 */
import { expect, it } from 'vitest';
import {
  localBuildLabel,
  localBuildMark,
  localBuildName,
} from '../../../../src/main/local/build/local-build-mark.ts';
import { nativeBoxText } from '../../../../src/shared/texts/local-native-box-text.ts';

// The first eight hex digits, trimmed and in lower case, and the first four of the second digest
// make the mark. Seven digits are too few and give 'dev'.
it.each([
  ['both digests', ' 0123ABCDEF', 'beef99', '0123abcd.beef'],
  ['a short manifest digest', '0123456', 'beef', 'dev.beef'],
  ['no hex', '0123456x9', 'xyz1', 'dev'],
])('makes the mark of %s', (_, manifestDigest, mainProgramSha256, mark) =>
  expect(localBuildMark({ manifestDigest, mainProgramSha256 })).toBe(mark),
);

// An unusable version, such as one of 41 characters, leaves the label and becomes 0 in the name.
it.each([
  ['1.2.3', 'Vimra Local 1.2.3 (dev)', '1.2.3+dev'],
  ['1 2', 'Vimra Local (dev)', '0+dev'],
  ['1'.repeat(41), 'Vimra Local (dev)', '0+dev'],
])('names version %s', (version, label, name) => {
  expect(localBuildLabel('Vimra Local', version, 'dev')).toBe(label);
  expect(localBuildName(version, 'dev')).toBe(name);
});

it('makes each line of a box read from the right, once', () => {
  const shown = nativeBoxText('שלום\n\nעולם', 'he');
  expect(shown).toBe('\u200F\u202Bשלום\u202C\n\n\u200F\u202Bעולם\u202C');
  expect(nativeBoxText(shown, 'he')).toBe(shown);
  expect(nativeBoxText('\u202Bplain', 'en')).toBe('\u202Bplain');
});
