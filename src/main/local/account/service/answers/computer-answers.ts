/*
 * Checks the service's lists of computers, both the account's own and the one offered on the way
 * back in, and holds the forms of platform and app version that requests must meet too. Two record
 * shapes share the same base and differ in one flag. A list with one bad entry is refused whole.
 */
import { isAcceptableDeviceName } from '../../../../../shared/computer-names.ts';
import { deepFreeze } from '../../../../../shared/deep-freeze.ts';
import {
  type Guarded,
  isAnything,
  isBoolean,
  isUuid,
  listOf,
  oneOf,
  readRecord,
  record,
  text,
  whole,
} from '../../../../../shared/strict-read.ts';
import { isServiceInstant } from '../text-forms.ts';

export const isComputerPlatform = oneOf(['windows', 'macos']);
export type ComputerPlatform = Guarded<typeof isComputerPlatform>;
export const isAppVersion = text(32, { pattern: /^[A-Za-z0-9.+-]+$/ });

const MOST_COMPUTERS = 100;
const REGISTERED = {
  deviceId: isUuid,
  name: isAcceptableDeviceName,
  platform: isComputerPlatform,
  appVersion: isAppVersion,
  createdAt: isServiceInstant,
  lastSeenAt: isServiceInstant,
};
/** The one that asks is `current`. */
const isComputer = record({ ...REGISTERED, current: isBoolean });
export type Computer = Guarded<typeof isComputer>;
const isWayBackComputer = record({ ...REGISTERED, removable: isBoolean });
export type WayBackComputer = Guarded<typeof isWayBackComputer>;
const areComputers = listOf(isComputer, MOST_COMPUTERS);
const areWayBackComputers = listOf(isWayBackComputer, MOST_COMPUTERS);
const isComputerLimit = whole(1, 50);

/** Without a limit in shape the computers can still be shown. */
export function parseComputers(body: unknown) {
  const read = readRecord(body, { devices: isAnything }, { maxDevices: isAnything });
  const devices = parseDevices(read?.devices);
  // A limit of 80 is out of range and becomes null, but the list is still given.
  const maxDevices = isComputerLimit(read?.maxDevices) ? read.maxDevices : null;
  return devices && Object.freeze({ devices, maxDevices });
}

export function parseDevices(list: unknown): readonly Computer[] | null {
  // No current computer is accepted, two are not: the caller could not tell which one is asking.
  if (!areComputers(list) || list.filter(({ current }) => current).length > 1) return null;
  return deepFreeze(list);
}

export function parseWayBackDevices(body: unknown): readonly WayBackComputer[] | null {
  const devices = readRecord(body, { devices: areWayBackComputers })?.devices ?? null;
  // Counts the distinct ids: two entries with one id give 1 against a length of 2, so null. An
  // empty list passes with 0 against 0, while an unreadable body compares 0 with undefined and
  // gives null.
  const different = new Set(devices?.map(({ deviceId }) => deviceId)).size;
  return different === devices?.length ? deepFreeze(devices) : null;
}
