/*
 * Checks how `noticeViews` turns account notices into what a person reads: it picks a text for
 * each one and fills in the names, platforms and dates that are known. The table gives it one
 * notice at a time and compares all but the title. The last test gives it a list, to see what is
 * left out, merged and moved.
 */
import { expect, it } from 'vitest';
import type { Notice } from '../../../../src/main/local/account/service/answers/notice-answers.ts';
import { noticeViews } from '../../../../src/main/local/account-screens/account-rows.ts';
import { OTHER } from './account-rig.ts';

/**
 * Leaves out the shape of an unknown notice, which has no device fields at all.
 */
type KnownNotice = Extract<Notice, { newDevice: unknown }>;

/**
 * Cuts an ISO time to its day, so '2026-01-02T00:00:00Z' becomes '2026-01-02' whatever the time
 * zone or language of the machine.
 */
const formatDate = (iso: string) => iso.slice(0, 10);
const computer = { deviceId: OTHER, name: 'Studio', platform: 'macos' } as const;
const removed = {
  deviceId: OTHER,
  platform: 'windows',
  registeredAt: '2025-12-01T00:00:00Z',
} as const;

/**
 * All three devices are null unless `change` sets them, so a case names just the devices it is
 * about.
 */
function notice(kind: KnownNotice['kind'], change: Partial<KnownNotice> = {}): KnownNotice {
  return {
    id: kind,
    kind,
    createdAt: '2026-01-02T00:00:00Z',
    removedDevice: null,
    newDevice: null,
    actingDevice: null,
    ...change,
  };
}

it.each<[string, KnownNotice, object | null]>([
  [
    'an added computer',
    notice('device-added', { newDevice: computer }),
    { body: 'noticeAddedBody', name: 'Studio', platform: 'macos', date: '2026-01-02' },
  ],
  [
    'an added computer of an unknown kind',
    notice('device-added', { newDevice: { ...computer, platform: null } }),
    { body: 'noticeAddedBodyPlain', name: 'Studio', date: '2026-01-02' },
  ],
  [
    'an added computer that has gone since',
    notice('device-added', { newDevice: { ...computer, name: null, platform: null } }),
    { body: 'noticeAddedBodyRemoved', date: '2026-01-02' },
  ],
  [
    'a removed computer',
    notice('device-removed-by-person', { removedDevice: removed, actingDevice: computer }),
    {
      body: 'noticeRemovedBody',
      name: 'Studio',
      platform: 'windows',
      date: '2025-12-01',
      when: '2026-01-02',
    },
  ],
  [
    'a removed computer of an unknown age',
    notice('device-removed-by-person', {
      removedDevice: { ...removed, registeredAt: null },
      actingDevice: computer,
    }),
    { body: 'noticeRemovedBodyShort', when: '2026-01-02' },
  ],
  [
    'an export',
    notice('account-exported', { actingDevice: computer }),
    { body: 'accountExportedNotice', name: 'Studio', date: '2026-01-02' },
  ],
  [
    'an export on a computer that has gone since',
    notice('account-exported', { actingDevice: { ...computer, name: null } }),
    { body: 'accountExportedNoticeShort', date: '2026-01-02' },
  ],
  ['a kept account', notice('account-deletion-cancelled'), { body: 'deletionCancelledBody' }],
  [
    'a deletion asked for, which the account says itself',
    notice('account-deletion-requested'),
    null,
  ],
])('tells of %s', (_, given, view) => {
  // `shown ?? null` lets a notice without a view match the null in the table, and `more` must be
  // empty, so one notice never gives two views.
  const [shown, ...more] = noticeViews([given], formatDate).map(({ title, ...rest }) => rest);
  expect([shown ?? null, more]).toEqual([view, []]);
});

it('tells once, and last, of all that it does not know', () => {
  const unknown: Notice = { id: 'a', kind: null, createdAt: '2026-01-03T00:00:00Z' };
  // Four notices give two views. The removal by recovery gives none, the export names no computer
  // and gets the short text, and the two unknown ones become a single line at the end, although
  // one of them came first.
  const notices = [
    unknown,
    notice('device-removed-by-recovery'),
    notice('account-exported'),
    unknown,
  ];
  expect(noticeViews(notices, formatDate).map(({ body }) => body)).toEqual([
    'accountExportedNoticeShort',
    'noticeUnknownKind',
  ]);
});
