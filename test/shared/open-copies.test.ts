/*
 * Checks by name alone which files editors keep beside an open document, and which are a save
 * under way.
 */
import { expect, test } from 'vitest';
import { isHolderLockName, isSaveInProgressName } from '../../src/shared/open-copies.ts';

test('knows what editors keep beside a document', () => {
  expect(['~$Offer.docx', '.~lock.Offer.docx#'].every(isHolderLockName)).toBe(true);
  expect(['Offer.docx', '.~lock.Offer.docx'].some(isHolderLockName)).toBe(false);
  // Accepted are a `.TMP` ending, exactly eight hex digits, and the program's own prefix with 16
  // base32 characters. The near misses have a ninth digit, or an 8, which base32 lacks.
  const saving = ['a.TMP', '0aB1c2D3', '.kelvora-writing-abcdefgh234567ab'];
  expect(saving.every(isSaveInProgressName)).toBe(true);
  const not = ['a.tmp.docx', '0aB1c2D3e', '.kelvora-writing-abcdefgh234568ab'];
  expect(not.some(isSaveInProgressName)).toBe(false);
});
