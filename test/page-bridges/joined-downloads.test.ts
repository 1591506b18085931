/*
 * Tests how slices of a download, told over one channel, are joined into a file once another
 * channel says to keep it. `joining` starts `joinedDownloads` on a played door and returns small
 * senders for the three events. Each file handed on lands in `kept` as its id and plain byte
 * numbers, so whole files can be compared.
 */
import { expect, it } from 'vitest';
import { joinedDownloads } from '../../src/page-bridges/families/joined-downloads.ts';
import { downloadSlices, shell } from '../../src/shared/contracts/page-bridge/shell-families.ts';
import { playedDoor } from './played-door.ts';

/** The page's side of the channels; answers what it was told to keep. */
function joining() {
  const { main, tell } = playedDoor();
  const kept: unknown[] = [];
  joinedDownloads(main)(({ id, data }) => kept.push([id, [...new Uint8Array(data)]]));
  return {
    kept,
    slice: (offset: number, ...bytes: number[]) =>
      tell(downloadSlices.channel, { id: 'a', fileSize: 3, offset, data: Uint8Array.from(bytes) }),
    keep: (file: object) =>
      tell(shell.onDownloadForInternalSave.channel, { filename: 'a', ...file }),
    end: () => tell(shell.onDownloadComplete.channel, { id: 'a' }),
  };
}

it('puts a file together, from its start again if need be', () => {
  const { slice, keep, kept } = joining();
  slice(0, 1, 2);
  slice(0, 1, 2);
  // The repeated slice at 0 started the file again, so two bytes are held, not four, and offset 2
  // follows on: 2 + 1 is the told size of 3.
  slice(2, 3);
  keep({ id: 'a', fileSize: 3 });
  expect(kept).toEqual([['a', [1, 2, 3]]]);
});

it('hands on nothing that lacks a part or is over', () => {
  const { slice, keep, end, kept } = joining();
  slice(0, 1);
  // Only byte 0 is held, so offset 2 leaves a gap and the keep finds no whole file.
  slice(2, 3);
  keep({ id: 'a', fileSize: 3 });
  slice(0, 1, 2, 3);
  // All three bytes had come, but the end drops them before the keep asks.
  end();
  keep({ id: 'a', fileSize: 3 });
  expect(kept).toEqual([]);
});

it('hands on what comes whole or is empty', () => {
  const { keep, kept } = joining();
  // Data that comes along needs neither slices nor an id, hence the undefined id below.
  keep({ data: Uint8Array.of(7), fileSize: 1 });
  keep({ id: 'b', fileSize: 0 });
  expect(kept).toEqual([
    [undefined, [7]],
    ['b', []],
  ]);
});
