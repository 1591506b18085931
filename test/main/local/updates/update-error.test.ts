/*
 * Checks that an update error reads as the sentence for its code, with a detail in brackets unless
 * that is empty; a missing detail is kept as null.
 */
import { expect, it } from 'vitest';
import { LocalUpdateError } from '../../../../src/main/local/updates/update-error.ts';

it('says what failed only where there is something to say', () => {
  const told = (detail?: string | null) => {
    const error = new LocalUpdateError('LOCAL_UPDATE_DOWNLOAD_STALLED', detail);
    return [String(error), error.detail];
  };
  const sentence = 'LocalUpdateError: The update file stopped arriving.';
  expect(told()).toEqual([sentence, null]);
  expect(told('')).toEqual([sentence, '']);
  expect(told('file')).toEqual([`${sentence} (file)`, 'file']);
});
