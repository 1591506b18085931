import type { AccountCode } from '../service/account-codes.ts';
import { mayPresentAgain } from '../session/repeat-window.ts';
import type { AccountRecord } from '../stored/sign-in-record.ts';
import type { ClientCore } from './client-core.ts';

/**
 * Puts in force what an earlier run has kept; nothing is sent. Answers why the person has to sign in
 * again, if so. Throws when the key store or the disk refuses: the client then has not started.
 */
export async function resumeStoredSignIn(core: ClientCore): Promise<AccountCode | null> {
  const { deviceKeys, inForce, keeper, log, records } = core;
  const device = await deviceKeys.load();
  const stored = await records.load();
  if (core.closed()) return 'closed';
  inForce.deviceKey = device.state === 'ok' ? device.value : null;
  inForce.life = 'started';
  log({ event: 'started' });
  if (stored.state === 'absent') return null;
  if (stored.state === 'unusable') {
    // The file stays until the next sign-in's takes its place.
    log({ event: 'record-unusable', code: stored.reason });
    return 'sign-in-needed';
  }
  const reason = whyUnusable(core, stored.value);
  if (reason === null) {
    keeper.resumeFrom(stored.value);
    return null;
  }
  log({ event: 'record-unusable', code: reason });
  await records.remove().catch(() => log({ event: 'storage-failed', code: 'remove' }));
  return 'sign-in-needed';
}

function whyUnusable({ inForce, scheduler, settings }: ClientCore, record: AccountRecord) {
  if (record.issuer !== settings.serviceOrigin) return 'other-service';
  if (inForce.deviceKey === null) return 'no-device-key';
  return record.presenting && !mayPresentAgain(record, scheduler.now()) ? 'presented' : null;
}
