import type { Clock } from '../../../../shared/timers.ts';
import { feedSilentTooLong, usableRecord } from '../checking/accepted-record.ts';
import { readUpdateState } from '../checking/update-state.ts';
import type { UsableUpdateBuild } from '../feed/update-build.ts';
import type { UpdateNotice, UpdateNoticeKind } from '../telling/update-notice.ts';
import type { KeptState } from './kept-state.ts';
import { MAX_AUTOMATIC_INSTALL_ATTEMPTS, type WaitingUpdate } from './waiting-update.ts';

export type TellPerson = (notice: UpdateNotice) => void;

/** What the person is told, and never twice: some things once in a run, others once for good. */
export interface ServiceNotices {
  readonly tell: TellPerson;
  /** In this run. */
  tellOnce(kind: UpdateNoticeKind): void;
  /** The installed version came by itself. */
  tellUpdated(): Promise<void>;
  /** An update waits for a week, or a week longer. */
  tellWaiting(waiting: WaitingUpdate): Promise<void>;
  /** The feed has given no usable answer for long. */
  tellSilence(): Promise<void>;
}

export function serviceNotices({
  tell,
  kept,
  folder,
  build: { channel, trust },
  clock,
}: {
  readonly tell: TellPerson;
  readonly kept: KeptState;
  readonly folder: string;
  readonly build: Pick<UsableUpdateBuild, 'channel' | 'trust'>;
  readonly clock: Clock;
}): ServiceNotices {
  const told = new Set<UpdateNoticeKind>();
  return Object.freeze<ServiceNotices>({
    tell,
    tellOnce(kind) {
      if (told.has(kind)) return;
      told.add(kind);
      tell({ kind });
    },
    async tellUpdated() {
      const { updated, version } = kept.current();
      if (!updated || updated.told) return;
      await kept.change({ updated: { ...updated, told: true } });
      tell({ kind: 'updated', version, notes: updated.notes });
    },
    async tellWaiting(waiting) {
      const { pending, remindedAtMs } = kept.current();
      if (!pending || !waiting.readyToInstall()) return;
      const { version, readyAtMs } = pending;
      const now = clock.now();
      const isDue = now - Math.max(readyAtMs, remindedAtMs ?? 0) >= REMINDER_EVERY_MS;
      if (!isDue || waiting.attemptsFor(version) >= MAX_AUTOMATIC_INSTALL_ATTEMPTS) return;
      await kept.change({ remindedAtMs: now });
      tell({ kind: 'reminder', version });
    },
    async tellSilence() {
      const { state } = await readUpdateState(folder);
      const found = state.channels[channel];
      const now = clock.now();
      const record = usableRecord(found, trust.digest, now) ? found : null;
      const { firstStartAtMs, silentNoticeFor } = kept.current();
      // The silence is named by its beginning, so that each one is told of once.
      const since = record?.acceptedAtMs ?? firstStartAtMs;
      if (since === silentNoticeFor || !feedSilentTooLong(record, firstStartAtMs, now)) return;
      await kept.change({ silentNoticeFor: since });
      tell({ kind: 'feed-silent' });
    },
  });
}

const REMINDER_EVERY_MS = 604_800_000;
