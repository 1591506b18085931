/*
 * Turns a record of free space into needed, free and missing sizes as texts in one language. All
 * three come from the same volume, and each goes through formatSize, which chooses megabytes or
 * gigabytes and fills in the rounded number.
 */
import type { SpaceShortage } from '../contracts/local-window-contract.ts';
import type { InterfaceLanguage } from '../interface-language.ts';
import { oneOf } from '../strict-read.ts';
import { fill } from './text-record.ts';
import { UI } from './window-texts.ts';

/** The sizes of the first volume that is short; null when the record names none. */
export function spaceNumbers(space: SpaceShortage | null | undefined, language: InterfaceLanguage) {
  if (!space || !isUnit(space.unitBytes) || !Array.isArray(space.volumes)) return null;
  const { unitBytes, volumes } = space;
  const short = volumes.find(({ neededBytes, availableBytes }) => availableBytes < neededBytes);
  if (!short) return null;
  const { neededBytes, availableBytes } = short;
  // Rounded against the person's hopes: what these numbers promise must be enough.
  return Object.freeze({
    needed: formatSize(neededBytes, 'up', unitBytes, language),
    free: formatSize(availableBytes, 'down', unitBytes, language),
    missing: formatSize(neededBytes - availableBytes, 'up', unitBytes, language),
  });
}

export function formatSize(
  bytes: number,
  rounding: 'up' | 'down',
  unitBytes: number,
  language: InterfaceLanguage,
): string {
  const round = rounding === 'up' ? Math.ceil : Math.floor;
  const size = Number.isFinite(bytes) ? Math.max(0, bytes) : 0;
  const gigabyte = unitBytes ** 3;
  // The unit is chosen before rounding, so a size just under a gigabyte, rounded up, reads as 1000
  // or 1024 megabytes.
  if (size < gigabyte) {
    return fill(UI.sizeMegabytes[language], { n: round(size / unitBytes ** 2) });
  }
  // Rounding is done on tenths: with a unit of 1000, 1,234,000,000 bytes make 12.34 tenths, shown
  // as 1.3 up or 1.2 down.
  const tenths = round((size * 10) / gigabyte);
  return fill(UI.sizeGigabytes[language], { n: tenths / 10 });
}

const isUnit = oneOf([1000, 1024]);
