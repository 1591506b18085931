import { expect, it } from 'vitest';
import { joinedDownloads } from '../../src/page-bridges/families/joined-downloads.ts';
import { MAIN_WINDOW_EVENTS } from '../../src/shared/contracts/workspace-page-channels.ts';
import { playedDoor } from './played-door.ts';

/** The page's side of the channels; answers what it was told to keep. */
function joining() {
  const { main, tell } = playedDoor();
  const kept: unknown[] = [];
  joinedDownloads(main)(({ id, data }) => kept.push([id, [...new Uint8Array(data)]]));
  const { downloadSlice, downloadForInternalSave, downloadComplete } = MAIN_WINDOW_EVENTS;
  return {
    kept,
    slice: (offset: number, ...bytes: number[]) =>
      tell(downloadSlice, { id: 'a', fileSize: 3, offset, data: Uint8Array.from(bytes) }),
    keep: (file: object) => tell(downloadForInternalSave, { filename: 'a', ...file }),
    end: () => tell(downloadComplete, { id: 'a' }),
  };
}

it('puts a file together, from its start again if need be', () => {
  const { slice, keep, kept } = joining();
  slice(0, 1, 2);
  slice(0, 1, 2);
  slice(2, 3);
  keep({ id: 'a', fileSize: 3 });
  expect(kept).toEqual([['a', [1, 2, 3]]]);
});

it('hands on nothing that lacks a part or is over', () => {
  const { slice, keep, end, kept } = joining();
  slice(0, 1);
  slice(2, 3);
  keep({ id: 'a', fileSize: 3 });
  slice(0, 1, 2, 3);
  end();
  keep({ id: 'a', fileSize: 3 });
  expect(kept).toEqual([]);
});

it('hands on what comes whole or is empty', () => {
  const { keep, kept } = joining();
  keep({ data: Uint8Array.of(7), fileSize: 1 });
  keep({ id: 'b', fileSize: 0 });
  expect(kept).toEqual([
    [undefined, [7]],
    ['b', []],
  ]);
});
