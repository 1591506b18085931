/*
 * Puts a real mail channel and a real file store between a played backend program and a played
 * provider, and names each thing the channel waits for. Store, transport and browser calls all go
 * through one wrapper, which notes the wait, holds it if a test asked for that and can lock the
 * workspace in the middle of it. Tests act through the shell side or post raw messages, then read
 * the waits, the log and the files.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { shellMail } from '../../../../programs/backend/main-side/shell-mail.ts';
import { createConnectionStore } from '../../../../src/main/local/connections/stored/connection-store.ts';
import {
  createShellMailChannel,
  type ShellMailChannelOptions,
} from '../../../../src/main/local/mail/mail-channel.ts';
import type { MailSettingsOverrides } from '../../../../src/main/local/mail/mail-provider-settings.ts';
import { MAILBOXES } from '../../../../src/main/local/mail/mail-record.ts';
import type { ConnectionProvider } from '../../../../src/shared/contracts/connection-providers.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { playedBackend } from '../../../support/played-backend.ts';
import { browserChoosing, mailProvidersForTest, NOA } from '../../../support/providers.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/** What the channel waits for. */
export type Wait = 'browser' | 'token' | 'profile' | 'revoke' | 'read' | 'write' | 'remove';

/** The mail channel between a backend program and the played provider, with the person at their browser. */
export async function mailRig(
  provider: ConnectionProvider,
  changes: Partial<ShellMailChannelOptions> = {},
  overrides: MailSettingsOverrides = {},
) {
  const { providers, settings, transport } = await mailProvidersForTest(overrides);
  /** As whom the person signs in next. */
  const person: Record<string, string> = { ...NOA[provider] };
  const browser = browserChoosing(person);
  const folder = await temporaryFolder();
  const files = createConnectionStore(MAILBOXES, {
    directory: folder,
    installationId: randomUUID(),
    key: randomBytes(32),
    keyStore: memoryKeyStore(),
  });
  const log: string[] = [];
  const waits: Wait[] = [];
  /** What holds a wait up. */
  const before: Partial<Record<Wait, () => Promise<unknown>>> = {};
  let isUnlocked = true;
  /** The place of the wait in which the workspace is locked, and whether it is opened again then. */
  let locking = { place: -1, opensAgain: false };

  const turn = (unlocked: boolean) => {
    // The flag changes before the channel is told, so a channel that asks back at once sees the
    // new state.
    isUnlocked = unlocked;
    channel.notifyWorkspaceChanged();
  };
  async function waiting<T>(wait: Wait, work: () => Promise<T>): Promise<T> {
    // `push` returns the new length, so one less is the place of this wait: after one earlier wait
    // it returns 2, and the place is 1.
    const isHere = waits.push(wait) - 1 === locking.place;
    const holding = before[wait];
    // With a hold in place the work starts when the hold resolves; if the hold rejects, the work
    // never runs and the caller gets that error.
    const working = holding ? holding().then(work) : work();
    // Comes after the work was started, so the lock falls inside the wait and not before it. A
    // passing lock is opened again in the same breath, before the caller can go on.
    if (isHere) turn(false);
    if (isHere && locking.opensAgain) turn(true);
    return working;
  }

  const channel = createShellMailChannel({
    store: {
      ...files,
      read: held => waiting('read', () => files.read(held)),
      write: (...given) => waiting('write', () => files.write(...given)),
      remove: held => waiting('remove', () => files.remove(held)),
    },
    settings,
    transport: {
      send: request => {
        // The address tells which wait this is: it contains "token" or "revoke", or ends in "me",
        // which is noted as the profile.
        const route = /token|me$|revoke/.exec(request.url)?.[0];
        return waiting(route === 'me' ? 'profile' : (route as Wait), () => transport.send(request));
      },
    },
    openExternal: address => waiting('browser', () => browser.openExternal(address)),
    workspaceUnlocked: () => isUnlocked,
    // An event without a code is logged by its name alone, with no space after it.
    log: ({ event, code }) => log.push([event, code].filter(Boolean).join(' ')),
    ...changes,
  });
  const backend = playedBackend(channel);
  const shell = shellMail(backend.port, changes.scheduler ?? systemClock);

  /** Of nobody, where no mailbox is connected. */
  async function account() {
    // Reads the files directly, past the wrapper, so this look-up is neither noted as a wait nor
    // held up. Without a readable record a random id keeps the ask well formed.
    const held = await files.read(provider);
    return { provider, accountId: held.kind === 'ok' ? held.record.accountId : randomUUID() };
  }
  return {
    channel,
    backend,
    shell,
    providers,
    person,
    browser,
    files,
    log,
    waits,
    before,
    folder,
    lock: () => turn(false),
    unlock: () => turn(true),
    /** Forgets the waits so far, and locks the workspace in the one of this place from now on. */
    lockIn(place: number, { opensAgain = false } = {}) {
      // Emptied in place, because tests hold this same array as `rig.waits`.
      waits.length = 0;
      locking = { place, opensAgain };
    },
    connect: (connectId: string = randomUUID()) =>
      shell.ask('connect', { provider, connectId, purposes: ['mail'] }),
    accessToken: async () =>
      shell.ask('access-token', {
        ...(await account()),
        purpose: 'mail',
        minValidityMs: 60_000,
      }),
    // Revoking is the default for Google alone, since a Microsoft ask that wants it is not valid.
    disconnect: async (revokeAtProvider = provider === 'google') =>
      shell.ask('disconnect', { ...(await account()), revokeAtProvider }),
  };
}
