import { singleFlight } from '../../../../shared/queues.ts';
import type { Clock } from '../../../../shared/timers.ts';
import { feedSilentTooLong, usableRecord } from '../checking/accepted-record.ts';
import { readUpdateState } from '../checking/update-state.ts';
import type { UsableUpdateBuild } from '../feed/update-build.ts';
import type { TellPerson, UpdateNotice, UpdateNoticeKind } from '../telling/update-notice.ts';
import type { KeptState } from './service-state.ts';
import { MAX_AUTOMATIC_INSTALL_ATTEMPTS, type WaitingUpdate } from './waiting-update.ts';

/**
 * What the person is told, and never twice: some things once in a run, others once for good. What
 * could not be shown was not told.
 */
export type ServiceNotices = ReturnType<typeof serviceNotices>;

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
}) {
  const told = new Set<UpdateNoticeKind>();
  let untold: Omit<UpdateNotice, 'kind'> | null = null;

  async function tellReady(notice: Omit<UpdateNotice, 'kind'>) {
    untold = (await tell({ ...notice, kind: 'ready' })) ? null : notice;
  }

  return Object.freeze({
    tell,
    /** An update waits from now on. */
    tellReady,
    /** In this run. */
    async tellOnce(kind: UpdateNoticeKind) {
      if (told.has(kind)) return;
      told.add(kind);
      if (!(await tell({ kind }))) told.delete(kind);
    },
    /** The installed version came by itself. The workspace may open again while that is being shown. */
    tellUpdated: singleFlight(async () => {
      const { updated, version } = kept.current();
      if (!updated || updated.told) return;
      if (await tell({ kind: 'updated', version, notes: updated.notes })) {
        await kept.change({ updated: { ...updated, told: true } });
      }
    }),
    /** An update waits of which they don't know yet, or for a week, or a week longer. */
    async tellWaiting(waiting: WaitingUpdate) {
      const { pending, remindedAtMs } = kept.current();
      if (!pending || !waiting.readyToInstall()) return;
      if (untold?.version === pending.version) return tellReady(untold);
      const { version, readyAtMs } = pending;
      const now = clock.now();
      const isDue = now - Math.max(readyAtMs, remindedAtMs ?? 0) >= REMINDER_EVERY_MS;
      if (!isDue || waiting.attemptsFor(version) >= MAX_AUTOMATIC_INSTALL_ATTEMPTS) return;
      if (await tell({ kind: 'reminder', version })) await kept.change({ remindedAtMs: now });
    },
    /** The feed has given no usable answer for long. */
    async tellSilence() {
      const { state } = await readUpdateState(folder);
      const found = state.channels[channel];
      const now = clock.now();
      const record = usableRecord(found, trust.digest, now) ? found : null;
      const { firstStartAtMs, silentNoticeFor } = kept.current();
      // The silence is named by its beginning, so that each one is told of once.
      const since = record?.acceptedAtMs ?? firstStartAtMs;
      if (since === silentNoticeFor || !feedSilentTooLong(record, firstStartAtMs, now)) return;
      if (await tell({ kind: 'feed-silent' })) await kept.change({ silentNoticeFor: since });
    },
  });
}

const REMINDER_EVERY_MS = 604_800_000;
