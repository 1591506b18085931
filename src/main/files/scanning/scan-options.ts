/*
 * Turns whatever the page sent as scan options into a fresh, checked object, or throws at the
 * first field that fails. The table of drivers for each platform decides which driver a scan may
 * name, and the device list asks the same table which drivers to probe.
 */
import type { ScanOptions } from '../../../shared/contracts/page-bridge/file-families.ts';
import { isRecord, oneOf } from '../../../shared/strict-read.ts';

export const DEFAULT_DRIVER_BY_PLATFORM = Object.freeze({ win32: 'wia', darwin: 'apple' });
const DEVICE_NAME_MAX = 200;
const DRIVERS: Partial<Record<NodeJS.Platform, readonly string[]>> = Object.freeze({
  win32: ['wia', 'twain', 'escl'],
  darwin: ['apple', 'escl', 'sane'],
});

const isDpi = oneOf([100, 150, 200, 300, 400, 600, 1200]);
const isColourMode = oneOf(['Color', 'Grayscale', 'BlackWhite']);
const isSource = oneOf(['Flatbed', 'Feeder']);
/** What a command line could take for more than a name. */
const NO_NAME = /^-|[\p{Cc}"`$<>|&;]/u;

export type CheckedScanOptions = Omit<ScanOptions, 'driver' | 'duplex'> & {
  readonly duplex: boolean;
  readonly driver: string | null;
};

/**
 * Empty for a platform without an entry, so every named driver is refused there and no driver is
 * probed.
 */
export function supportedScanDrivers(platform: NodeJS.Platform): readonly string[] {
  return DRIVERS[platform] ?? [];
}

/** Throws an error whose message is the code that the page gets. */
export function validateScanOptions(raw: unknown, platform: NodeJS.Platform): CheckedScanOptions {
  if (!isRecord(raw)) throw new Error('SCAN_INVALID_OPTIONS');
  const { dpi, colorMode, source } = raw;
  // Trimmed before the checks, so a dash after leading spaces is still found at the start.
  const device = typeof raw.device === 'string' ? raw.device.trim() : '';
  if (device === '' || device.length > DEVICE_NAME_MAX || NO_NAME.test(device)) {
    throw new Error('SCAN_INVALID_DEVICE');
  }
  if (!isDpi(dpi)) throw new Error('SCAN_INVALID_DPI');
  if (!isColourMode(colorMode)) throw new Error('SCAN_INVALID_COLORMODE');
  if (!isSource(source)) throw new Error('SCAN_INVALID_SOURCE');
  // Only a literal true counts; 'true' or 1 means single-sided.
  const duplex = raw.duplex === true;
  if (duplex && source !== 'Feeder') throw new Error('SCAN_INVALID_DUPLEX');
  // Anything but a string counts as no choice, and the null is replaced by a default when the
  // command line is built.
  const driver = typeof raw.driver === 'string' ? raw.driver : null;
  if (driver !== null && !supportedScanDrivers(platform).includes(driver)) {
    throw new Error('SCAN_INVALID_DRIVER');
  }
  return { device, dpi, colorMode, source, duplex, driver };
}
