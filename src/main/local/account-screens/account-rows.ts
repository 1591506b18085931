/*
 * Turns a reading of the account into the rows for its computers and the lines for its notices.
 * The two are linked: the notices tell which computer asked for a waiting deletion, and that
 * decides what offerFor allows for each computer. All functions work only from their arguments and
 * change nothing.
 */
import type {
  AccountComputer,
  AccountNotice,
  ComputerName,
} from '../../../shared/contracts/account-screens-view.ts';
import type { Computer } from '../account/service/answers/computer-answers.ts';
import type { Notice } from '../account/service/answers/notice-answers.ts';
import type { AccountReading } from './account-reading.ts';

export type FormatDate = (iso: string) => string;

/** The computer that asked for the waiting deletion, while the account still has it. */
export function deletionAskedBy({ details, notices }: AccountReading): ComputerName | null {
  // Without a waiting deletion an old request in the notices no longer matters.
  if (!details?.deletion) return null;
  for (const notice of notices) {
    const asker = notice.kind === 'account-deletion-requested' ? notice.actingDevice : null;
    // The first request with a named computer is taken, so the order of the notices counts. One
    // without a name is passed over.
    if (asker?.name) return { deviceId: asker.deviceId, name: asker.name };
  }
  return null;
}

/**
 * While the account waits to be deleted, another computer can be removed by itself only from one
 * that signed in since, and never the one that asked.
 */
export function offerFor(
  { current, deviceId }: Computer,
  reading: AccountReading,
): 'remove' | 'keep-remove' | null {
  // The computer in use gets no offer to remove itself.
  if (current) return null;
  // Example: a deletion waits and computer A asked for it. If this computer signed in afterwards,
  // A gets 'keep-remove' and B gets 'remove'; if it did not, both get 'keep-remove'.
  const mayRemoveAlone =
    !reading.details?.deletion ||
    (reading.signedInAfter && deviceId !== deletionAskedBy(reading)?.deviceId);
  return mayRemoveAlone ? 'remove' : 'keep-remove';
}

export function computerRows(reading: AccountReading): readonly AccountComputer[] {
  return reading.computers.map(computer => {
    const { deviceId, name, platform, current, createdAt, lastSeenAt } = computer;
    // Worked out from the whole reading, because the deletion and its asker are not part of the
    // computer's own entry.
    const offers = offerFor(computer, reading);
    return {
      deviceId,
      name,
      platform,
      current,
      offers,
      addedAt: createdAt,
      lastUsedAt: lastSeenAt,
    };
  });
}

/** What happened to the account on its other computers, newest first. */
export function noticeViews(
  notices: readonly Notice[],
  formatDate: FormatDate,
): readonly AccountNotice[] {
  // noticeView gives one line or none, and flatMap drops the empty results while keeping the
  // order.
  const told = notices.flatMap(notice => noticeView(notice, formatDate));
  // The collective line comes last and has no date, as it may stand for several notices. One added
  // computer and three notices of unknown kind give two lines.
  return notices.some(isUntold)
    ? [...told, { title: 'noticeTitle', body: 'noticeUnknownKind' }]
    : told;
}

/** However many there are of these, one line says that there was something. */
function isUntold({ kind }: Notice): boolean {
  return kind === null || kind === 'device-removed-by-recovery';
}

function noticeView(notice: Notice, formatDate: FormatDate): readonly AccountNotice[] {
  const date = formatDate(notice.createdAt);
  switch (notice.kind) {
    case 'device-added': {
      // The empty object stands in for a missing device, so name and platform are then undefined
      // and a shorter text is chosen.
      const { name, platform } = notice.newDevice ?? {};
      const title = 'noticeAddedTitle';
      if (!name) return [{ title, body: 'noticeAddedBodyRemoved', date }];
      if (!platform) return [{ title, body: 'noticeAddedBodyPlain', name, date }];
      return [{ title, body: 'noticeAddedBody', name, platform, date }];
    }
    case 'device-removed-by-person': {
      const { name } = notice.actingDevice ?? {};
      const { platform, registeredAt } = notice.removedDevice ?? {};
      const title = 'noticeRemovedTitle';
      // The full text needs all three values. If one is missing, the short text gives only the day
      // of the removal.
      if (!name || !platform || !registeredAt) {
        return [{ title, body: 'noticeRemovedBodyShort', when: date }];
      }
      const added = formatDate(registeredAt);
      // Here `date` is the day the computer was added and `when` the day it was removed, whereas
      // `date` in the other lines is the day of the notice.
      return [{ title, body: 'noticeRemovedBody', name, platform, date: added, when: date }];
    }
    case 'account-deletion-cancelled':
      return [{ title: 'noticeTitle', body: 'deletionCancelledBody' }];
    case 'account-exported': {
      const { name } = notice.actingDevice ?? {};
      return name
        ? [{ title: 'noticeTitle', body: 'accountExportedNotice', name, date }]
        : [{ title: 'noticeTitle', body: 'accountExportedNoticeShort', date }];
    }
    default:
      // Kinds without a line of their own end here, among them the request for deletion, which
      // deletionAskedBy evaluates, and those that isUntold sums up.
      return [];
  }
}
