/*
 * Builds a token keeper on the ports that are made from one mail record, and returns it beside the
 * played parts it runs on. A test moves the clock or the disk through those parts and then asks
 * the keeper for a token. Connecting and disconnecting change the same disk, in the turn of the
 * provider concerned.
 */
import { createTokenKeeper } from '../../../../src/main/local/connections/tokens/token-keeper.ts';
import type { MailAsks } from '../../../../src/main/local/mail/mail-channel-messages.ts';
import {
  type MailSettingsOverrides,
  resolveMailSettings,
} from '../../../../src/main/local/mail/mail-provider-settings.ts';
import { MAILBOXES, type MailRecord } from '../../../../src/main/local/mail/mail-record.ts';
import { keeperPorts } from '../connections/tokens/keeper-ports.ts';
import { mailRecord } from './mail-records.ts';

const GOOGLE_CLIENT = {
  googleClientId: 'a-client',
  googleDesktopClientSecret: 'its-second-value',
};

export type KeeperRig = ReturnType<typeof keeperRig>;

/** A token keeper over a disk in memory and a provider that answers as it is told. */
export function keeperRig(
  record: MailRecord = mailRecord(),
  google: MailSettingsOverrides = GOOGLE_CLIENT,
) {
  const { ports, ...rig } = keeperPorts(record);
  const { clock, order, disk, play } = rig;
  const settings = resolveMailSettings(google, { allowLoopbackHttp: true });
  const keeper = createTokenKeeper(MAILBOXES, { settings, ...ports });

  return {
    ...rig,
    keeper,
    ask: (changes: Partial<MailAsks['access-token']> = {}) => {
      const { provider, accountId } = record;
      // Defaults to the mail token of the rig's own record with a minute of validity; `changes`
      // replaces single members but not the limit, 20 seconds ahead on the elapsed clock.
      const ask = { provider, accountId, purpose: 'mail', minValidityMs: 60_000 } as const;
      return keeper.accessToken({ ...ask, ...changes }, clock.elapsed() + 20_000);
    },
    /** As the channel does it. */
    connect: (next: MailRecord) =>
      order.run(next.provider, () => {
        order.begin(next.provider);
        disk.set(next.provider, next);
      }),
    async disconnect() {
      await order.run(record.provider, async () => {
        order.begin(record.provider);
        // Stands between the begun turn and the deletion, so a test can act while the record is
        // still on the disk.
        await play.within('write');
        disk.delete(record.provider);
      });
      keeper.forget(record.provider);
    },
  };
}
