/*
 * Tests how a message from the engine's worker is read. `parseWorkerMessage` checks type, id and
 * members, and gives back the message, a reduced copy of it, or null. Progress and results are
 * refused when a member they need is wrong, whereas a failure still gets through without its
 * faulty details.
 */
import { describe, expect, it } from 'vitest';
import { parseWorkerMessage } from '../../../src/shared/contracts/engine-work.ts';

const progress = { type: 'kelvora-local/engine-work-progress', id: 1 };
const done = { type: 'kelvora-local/engine-work-done', id: 1 };
const failed = { type: 'kelvora-local/engine-work-failed', id: 1 };
const volume = { neededBytes: 2, availableBytes: 1 };
const volumes = (count: number) => Array.from({ length: count }, () => volume);

describe('a message of the worker', () => {
  // The third value is the expected reading: 'same' stands for the message as it was sent, null
  // for a refusal. Ids start at 1 and must be safe integers. An extra member is dropped from a
  // step, yet `name` on a progress by bytes refuses the message.
  it.each<[string, unknown, unknown]>([
    ['bytes', { ...progress, via: 'bytes', done: 1, total: 2 }, 'same'],
    ['bytes with a name', { ...progress, via: 'bytes', name: 'x', done: 1, total: 2 }, null],
    [
      'a step',
      { ...progress, via: 'step', name: 'files', done: 1, more: 1 },
      { ...progress, via: 'step', name: 'files', done: 1 },
    ],
    ['an unknown step', { ...progress, via: 'step', name: 'switching' }, null],
    ['a phase by the name of a step', { ...progress, via: 'phase', name: 'files' }, null],
    ['a negative amount', { ...progress, via: 'step', name: 'files', done: -1 }, null],
    ['a result', { ...done, result: { a: [1] } }, 'same'],
    ['a list as result', { ...done, result: [1] }, null],
    ['bytes as result', { ...done, result: new Uint8Array(1) }, null],
    [
      'a failure',
      { ...failed, code: 'LOCAL_ENGINE_NO_SPACE', space: { volumes: volumes(16) } },
      'same',
    ],
    ['a failure with a code in lower case', { ...failed, code: 'no_space' }, failed],
    [
      'a failure with too many volumes',
      { ...failed, code: 'A', space: { volumes: volumes(17) } },
      { ...failed, code: 'A' },
    ],
    ['a failure with no volume', { ...failed, space: { volumes: [] } }, failed],
    ['an id of 0', { ...done, id: 0, result: {} }, null],
    ['an id past the safe numbers', { ...done, id: 2 ** 53, result: {} }, null],
    ['an id as text', { ...done, id: '1', result: {} }, null],
    ['another type', { type: 'kelvora-local/ready', id: 1 }, null],
    ['a list', [done], null],
  ])('%s', (_, raw, read) => {
    expect(parseWorkerMessage(raw)).toEqual(read === 'same' ? raw : read);
  });
});
