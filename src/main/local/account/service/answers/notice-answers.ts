/*
 * Reads the account's notices, strictly for the kinds in NOTICE_SHAPES and leniently for others.
 * parseNoticeEntries checks the list as a whole, then sends each entry to readKnown or
 * readUnknown, and keeps the order of the service. The account's export goes through the same
 * entry parser.
 */
import { isAcceptableDeviceName } from '../../../../../shared/computer-names.ts';
import { deepFreeze } from '../../../../../shared/deep-freeze.ts';
import {
  type Fields,
  type Guard,
  type Guarded,
  isAnything,
  isRecord,
  isUuid,
  listOf,
  nullable,
  oneOf,
  readMembers,
  readRecord,
  record,
  text,
} from '../../../../../shared/strict-read.ts';
import { NOTICE_SHAPES, type NoticeKind } from '../account-codes.ts';
import { isServiceInstant } from '../text-forms.ts';
import { isComputerPlatform } from './computer-answers.ts';

/** What happened to the account elsewhere; of no kind where this version does not know it. */
export type Notice = NonNullable<ReturnType<typeof readKnown | typeof readUnknown>>;

export function parseNotices(body: unknown): readonly Notice[] | null {
  return parseNoticeEntries(readRecord(body, { notices: isAnything })?.notices);
}

/** A kind that this version does not know is kept by its time, or skipped, but refuses nothing. */
export function parseNoticeEntries(list: unknown): readonly Notice[] | null {
  if (!areNotices(list)) return null;
  const notices: Notice[] = [];
  for (const entry of list) {
    const { kind } = entry;
    const known = isNoticeKind(kind);
    const notice = known ? readKnown(entry, kind) : readUnknown(entry);
    // A null means different things here: from an unknown kind it drops that entry alone, from a
    // known kind it refuses the whole list.
    if (notice) notices.push(notice);
    else if (known) return null;
  }
  return deepFreeze(notices);
}

const isNoticeKind = oneOf(Object.keys(NOTICE_SHAPES) as NoticeKind[]);
const isKindText = text(64, { pattern: /^[a-z][a-z0-9-]*$/ });
/**
 * Even an unknown kind must look like a kind: an entry whose kind is missing or begins with a
 * digit refuses the list before any is read.
 */
const areNotices = listOf(
  (value): value is Fields => isRecord(value) && isKindText(value.kind),
  100,
);

const NOTICE = { id: isUuid, createdAt: isServiceInstant };

const isNoticeComputer = record({
  deviceId: isUuid,
  name: nullable(isAcceptableDeviceName),
  platform: nullable(isComputerPlatform),
});
export type NoticeComputer = Guarded<typeof isNoticeComputer>;
const isRemovedComputer = record({
  deviceId: isUuid,
  platform: nullable(isComputerPlatform),
  registeredAt: nullable(isServiceInstant),
});

/**
 * For "device-added", newDevice must be a computer, and removedDevice and actingDevice must be
 * null; a computer in the wrong place makes the entry unreadable.
 */
function readKnown(entry: Fields, kind: NoticeKind) {
  const shape = NOTICE_SHAPES[kind];
  return readRecord(entry, {
    ...NOTICE,
    kind: oneOf([kind]),
    removedDevice: filled(shape.removedDevice, isRemovedComputer),
    newDevice: filled(shape.newDevice, isNoticeComputer),
    actingDevice: filled(shape.actingDevice, isNoticeComputer),
  });
}

function readUnknown(entry: Fields) {
  const read = readMembers(entry, NOTICE);
  // The null kind is what marks the notice as unknown to callers; the service's own word for it is
  // not passed on.
  return read && ({ ...read, kind: null } as const);
}

function filled<T>(names: boolean, computer: Guard<T>): Guard<T | null> {
  return names ? computer : oneOf([null]);
}
