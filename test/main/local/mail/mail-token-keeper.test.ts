/*
 * Drives the keeper of access tokens against a played provider, a played disk and a clock moved by
 * hand. An ask is answered from memory while the held token lives long enough; otherwise one
 * renewal runs for those who wait, and a changed refresh token has to reach the disk before the
 * access token is handed out. The `play` switches make the network, the disk, the key store or the
 * provider fail, and `play.within` lets a test act inside a wait. The tests then compare the
 * answer with the requests sent, the log and the record left on disk.
 */
import { describe, expect, it } from 'vitest';
import type { TransportOutcome } from '../../../../src/main/local/account/service/account-http.ts';
import { LOCAL_MAIL_SCOPES } from '../../../../src/main/local/mail/mail-channel-protocol.ts';
import { settled } from '../../../support/manual-clock.ts';
import { accessToken, answered, refreshToken, tokens } from '../connections/tokens/keeper-ports.ts';
import { type KeeperRig, keeperRig } from './keeper-rig.ts';
import { mailRecord } from './mail-records.ts';

/**
 * Tokens are numbered by the request that brought them, so served(2) also proves that a second
 * renewal took place.
 */
const served = (request: number) => ({ ok: true, accessToken: accessToken(request) });
/**
 * The waiting time is added only when given. With toEqual, a refusal written without seconds
 * therefore also demands that the answer names none.
 */
const refusal = (code: string, seconds?: number) => ({
  ok: false,
  code: `LOCAL_MAIL_${code}`,
  ...(seconds !== undefined && { retryAfterSeconds: seconds }),
});
/**
 * Gives undefined when no Microsoft record is left on the disk.
 */
const kept = (disk: KeeperRig['disk']) => disk.get('microsoft')?.refreshToken;
const RECONNECT = refusal('RECONNECT_REQUIRED');

describe('an access token', () => {
  it('is renewed once for all who ask at the same time, and then served from memory', async () => {
    const { ask, requests, log, clock } = keeperRig();
    // The clock stands still unless it is advanced, so the expiry can be worked out before the
    // ask: one hour from now.
    const life = { expiresAt: clock.now() + 3_600_000 };
    // Both asks start before either has ended, and they share one renewal although they need
    // different lifetimes.
    const both = await Promise.all([ask(), ask({ minValidityMs: 120_000 })]);
    expect(both).toMatchObject([served(1), { ...served(1), ...life }]);
    expect(await ask()).toMatchObject(served(1));
    expect(requests).toHaveLength(1);
    // Three asks leave two lines: the two that shared the renewal have one between them, and only
    // the third was served from memory.
    expect(log).toEqual(['renewal-succeeded microsoft', 'token-served microsoft']);
  });

  it('is asked of Microsoft at the own directory, and of Google without naming scopes', async () => {
    const [microsoft, google] = [keeperRig(), keeperRig(mailRecord('google'))];
    await microsoft.ask();
    await google.ask();
    const { directoryId, refreshToken, grantedScopes } = mailRecord();
    // The whole form is compared, so a client_secret sent to Microsoft would fail here, just as a
    // scope sent to Google would fail below.
    expect(microsoft.requests).toEqual([
      {
        url: `https://login.microsoftonline.com/${directoryId}/oauth2/v2.0/token`,
        form: {
          client_id: expect.any(String),
          grant_type: 'refresh_token',
          refresh_token: refreshToken,
          scope: grantedScopes.join(' '),
        },
      },
    ]);
    expect(google.requests).toEqual([
      {
        url: 'https://oauth2.googleapis.com/token',
        form: {
          client_id: 'a-client',
          grant_type: 'refresh_token',
          refresh_token: mailRecord('google').refreshToken,
          client_secret: 'its-second-value',
        },
      },
    ]);
  });

  it('lives as long as its asker needs it, and half a minute more', async () => {
    const { ask, clock, requests } = keeperRig();
    await ask();
    // After 3510 of 3600 seconds 90 are left, exactly the default need of 60 plus the margin of
    // 30, so token 1 is still served. One millisecond later it falls short and a renewal brings
    // token 2.
    await clock.advance(3_600_000 - 90_000);
    expect(await ask()).toMatchObject(served(1));
    await clock.advance(1);
    expect(await ask()).toMatchObject(served(2));
    // Setting the clock back makes the expiry look further away than it is. The keeper renews
    // instead of serving the held token by such a clock.
    clock.setNow(0);
    expect(await ask()).toMatchObject(served(3));
    expect(requests).toHaveLength(3);
  });

  it('that lives too short is refused, and so is one of scopes that were not granted', async () => {
    const { ask, play, log } = keeperRig();
    // One second below the 90 that an ask needs: even a brand-new token is refused then, rather
    // than handed out for too short a use.
    play.answer = () => tokens({ expires_in: 89 });
    expect(await ask()).toEqual(refusal('FAILED'));
    expect(log.at(-1)).toBe('renewal-failed microsoft token-too-short');
    expect(await ask({ purpose: 'colleagues' })).toEqual(refusal('SCOPES_MISSING'));
    expect(await ask({ accountId: mailRecord('google').accountId })).toEqual(
      refusal('NOT_CONNECTED'),
    );
  });

  it('that comes too late serves the next ask', async () => {
    const { ask, play, clock, requests } = keeperRig();
    let answer = () => {};
    // Holds back the request alone, until `answer` is called; for other waits the hook gives false
    // and they pass at once.
    play.within = wait =>
      wait === 'request' &&
      new Promise<void>(resolve => {
        answer = resolve;
      });
    const late = ask();
    // After 20 seconds the asker is sent away with a hint of 5 seconds, but the request itself
    // goes on.
    await clock.advance(20_000);
    expect(await late).toEqual(refusal('PROVIDER_UNAVAILABLE', 5));
    answer();
    // The late answer has to be taken in before the next ask, which then finds token 1 in memory.
    // That is why one request is enough.
    await settled();
    expect(await ask()).toMatchObject(served(1));
    expect(requests).toHaveLength(1);
  });
});

describe('a renewal', () => {
  const { mail, requested } = LOCAL_MAIL_SCOPES.microsoft;
  // The scopes on record before the renewal. They must survive an answer whose scopes are not
  // believed, and also one that lacks those for mail.
  const held = mailRecord().grantedScopes;

  it.each<[string, TransportOutcome, object, string, object]>([
    [
      'is put off as long as the provider asks',
      answered(503, {}, { 'retry-after': ['120'] }),
      refusal('PROVIDER_UNAVAILABLE', 120),
      'renewal-failed microsoft LOCAL_MAIL_PROVIDER_UNAVAILABLE',
      {},
    ],
    [
      'is put off without a connection',
      { kind: 'failed', reason: 'connect-failed', sent: false },
      refusal('PROVIDER_UNAVAILABLE', 8),
      'renewal-failed microsoft LOCAL_MAIL_PROVIDER_UNAVAILABLE',
      {},
    ],
    [
      'fails when it is refused for itself',
      answered(400, { error: 'invalid_client' }),
      refusal('FAILED'),
      'renewal-failed microsoft invalid_client',
      {},
    ],
    [
      'ends a grant that was taken back',
      answered(400, { error: 'invalid_grant' }),
      RECONNECT,
      'needs-reconnect microsoft invalid_grant',
      { state: 'needs-reconnect', refreshToken: null },
    ],
    [
      'ends a grant that no longer covers mail, but keeps its refresh token',
      tokens({ scope: 'openid Mail.ReadWrite', refresh_token: 'the-next-refresh-token' }),
      RECONNECT,
      'needs-reconnect microsoft mail-scopes-missing',
      { state: 'needs-reconnect', refreshToken: 'the-next-refresh-token', grantedScopes: held },
    ],
    [
      'keeps what else was taken from the grant',
      tokens({ scope: `${mail.join(' ')} Contacts.ReadWrite` }),
      { ...served(0), grantedScopes: [...requested.slice(0, 4), ...mail] },
      'renewal-succeeded microsoft grant-narrowed',
      { grantedScopes: [...requested.slice(0, 4), ...mail] },
    ],
    [
      'believes no answer that names only who somebody is',
      tokens({ scope: 'openid profile' }),
      { ...served(0), grantedScopes: held },
      'renewal-succeeded microsoft scope-echo-unread',
      {},
    ],
  ])('%s', async (_, answer, ended, line, changes) => {
    const { ask, play, log, disk, lost, requests } = keeperRig();
    // An answer played this way is not numbered by its request, so the rows that succeed expect
    // token 0.
    play.answer = () => answer;
    expect(await ask()).toMatchObject(ended);
    expect(log.at(-1)).toBe(line);
    // Rows with no changes demand the record exactly as it was: neither an outage nor a refusal
    // such as invalid_client may cost the user the connection.
    expect(disk.get('microsoft')).toEqual({ ...mailRecord(), ...changes });
    // The loss is reported with provider and account, and only when the grant has ended, not for
    // failures that may pass.
    const isLost = line.startsWith('needs-reconnect');
    expect(lost).toEqual(isLost ? [`microsoft ${mailRecord().accountId}`] : []);
    if (!isLost) return;
    // The state on record now answers the ask without a second request. This holds even in the row
    // where a refresh token was kept.
    expect(await ask()).toEqual(RECONNECT);
    expect(requests).toHaveLength(1);
  });

  it('is not tried again with a grant that was taken back while the disk was full', async () => {
    const { ask, play, lost, requests, keeper, order, disk } = keeperRig();
    play.answer = () => answered(400, { error: 'invalid_grant' });
    // The state needs-reconnect cannot be written now, so the keeper has to remember it. Otherwise
    // the second ask would present the dead grant again and report the loss twice.
    play.diskIsFull = true;
    expect(await ask()).toEqual(RECONNECT);
    expect(await ask()).toEqual(RECONNECT);
    expect([lost.length, requests.length]).toEqual([1, 1]);
    play.diskIsFull = false;
    // The stop brings the remembered state to the disk, which has room again by then. The write
    // goes through the queue behind `order`, so the test waits for that as well before it reads.
    await keeper.stop();
    await order.settled();
    expect(disk.get('microsoft')).toMatchObject({ state: 'needs-reconnect', refreshToken: null });
  });

  it('waits longer after each failure in a row', async () => {
    const { ask, play, clock, requests } = keeperRig();
    play.answer = () => answered(500);
    const waits: (number | undefined)[] = [];
    for (let failure = 1; failure <= 4; failure += 1) {
      // This ask sends a request and fails, which sets the next wait.
      const { retryAfterSeconds: seconds = 0 } = (await ask()) as { retryAfterSeconds?: number };
      waits.push(seconds);
      await clock.advance(1000);
      // Within the wait an ask is refused without a request and told what is left: after a first
      // failure with 8 seconds, one second later it is 7. The advance below then passes the end of
      // the wait, so the next round may send again.
      expect(await ask()).toEqual(refusal('PROVIDER_UNAVAILABLE', seconds - 1));
      await clock.advance(seconds * 1000);
    }
    expect(waits).toEqual([8, 15, 30, 60]);
    // One request for each round shows that the asks in between sent none.
    expect(requests).toHaveLength(4);
    play.answer = () => tokens();
    // A success ends the row of failures. The new token lives an hour; after 50 minutes 10 are
    // left, too few for an ask that needs 30, so a renewal is tried and fails. Its wait is 8
    // seconds again, not 60.
    await ask({ minValidityMs: 1_800_000 });
    play.answer = () => answered(500);
    await clock.advance(3_000_000);
    expect(await ask({ minValidityMs: 1_800_000 })).toEqual(refusal('PROVIDER_UNAVAILABLE', 8));
  });

  it('waits for the network, for the computer to wake and for its turn after that', async () => {
    const { ask, play, clock, keeper, requests } = keeperRig();
    play.online = false;
    // The hint depends on the obstacle: 30 seconds without a network, 60 while the computer
    // sleeps.
    expect(await ask()).toEqual(refusal('PROVIDER_UNAVAILABLE', 30));
    play.online = true;
    keeper.suspend();
    expect(await ask()).toEqual(refusal('PROVIDER_UNAVAILABLE', 60));
    keeper.resume();
    // After waking, a renewal holds back for 1500 milliseconds before it sends its request.
    const answer = ask();
    await clock.advance(1499);
    // The drop falls one millisecond before the request goes out. The ask from before it ends with
    // NOT_READY, while the one made after it gets the token of that same, single request.
    keeper.dropAccessTokens();
    const later = ask();
    await clock.advance(1);
    expect(await answer).toEqual(refusal('NOT_READY'));
    expect(await later).toMatchObject(served(1));
    expect(requests).toHaveLength(1);
  });

  it('does not begin where nothing could be renewed', async () => {
    const { ask, play, log, requests } = keeperRig();
    play.fileIsDamaged = true;
    expect(await ask()).toEqual(RECONNECT);
    // splice empties the log as it reads it, so the check further down sees only lines added after
    // this point.
    expect(log.splice(0)).toEqual(['record-unreadable microsoft damaged']);
    // The file is still damaged, but an absent key store comes first: the answer is to try later,
    // not to connect again.
    play.keyStoreIsAway = true;
    expect(await ask()).toEqual(refusal('NOT_READY'));
    expect([log, requests]).toEqual([[], []]);
    const notOffered = keeperRig(mailRecord('google'), { googleOffered: false });
    expect(await notOffered.ask()).toEqual(refusal('NOT_READY'));
  });
});

describe('a new refresh token', () => {
  // The refresh token that comes with the first renewal and takes the place of the one on record.
  const next = refreshToken(1);

  /** The provider changed the refresh token, and the disk took no write. */
  async function unwritten() {
    // The access token had arrived, yet the ask fails, because the refresh token that came with it
    // could not be stored. The disk still holds the old one, so the new one exists in memory
    // alone. Disk space returns before the rig is handed back.
    const rig = keeperRig();
    rig.play.diskIsFull = true;
    expect(await rig.ask()).toEqual(refusal('FAILED'));
    expect(rig.log).toEqual(['storage-failed microsoft write']);
    expect(rig.disk.get('microsoft')).toEqual(mailRecord());
    rig.play.diskIsFull = false;
    return rig;
  }

  it('is on the disk before its access token is served, and is used until then', async () => {
    const { ask, requests, disk } = await unwritten();
    expect(await ask()).toMatchObject(served(2));
    // The second renewal presents the token from memory, not the older one on the disk, and its
    // answer brings number 2, which is written.
    expect(requests[1]?.form.refresh_token).toBe(next);
    expect(kept(disk)).toBe(refreshToken(2));
  });

  it('is written at the stop, unless a connect came since', async () => {
    const stopped = await unwritten();
    // Nobody asks again here, so the stop is the last chance to write the token. Afterwards the
    // keeper answers NOT_READY.
    await stopped.keeper.stop();
    await stopped.order.settled();
    expect(kept(stopped.disk)).toBe(next);
    expect(await stopped.ask()).toEqual(refusal('NOT_READY'));

    const connected = await unwritten();
    const record = mailRecord('microsoft', { refreshToken: 'of-the-new-connection' });
    // The connect is begun but not awaited, so the stop runs beside it. The unwritten token
    // belongs to the earlier connection and must not replace the new record.
    void connected.connect(record);
    await connected.keeper.stop();
    await connected.order.settled();
    expect(connected.disk.get('microsoft')).toEqual(record);
  });

  it('that is on its way at the stop is still kept, if it comes soon', async () => {
    for (const isSilent of [false, true]) {
      const { ask, play, keeper, clock, disk } = keeperRig();
      let stopped: Promise<string | null | undefined> = Promise.resolve(null);
      // Stops the keeper from inside the pending request. In the silent round that request then
      // never ends, so the stop must not wait for it without limit.
      play.within = async wait => {
        if (wait !== 'request') return;
        await Promise.resolve();
        stopped = keeper.stop().then(() => kept(disk));
        if (isSilent) await new Promise(() => {});
      };
      // Not awaited, since in the silent round the provider never answers.
      void ask();
      await settled();
      // The stop waits at most 2 seconds for the answer. After that it ends, and the disk keeps
      // the refresh token it had.
      if (isSilent) await clock.advance(2000);
      expect(await stopped).toBe(isSilent ? mailRecord().refreshToken : next);
    }
  });
});

/** Runs an ask and acts within its wait of that number; answers how many waits there were. */
async function interrupted(at: number, act: (rig: KeeperRig) => unknown) {
  const rig = keeperRig();
  let waits = 0;
  // What `act` returns is what the wait waits for. An action that must not hold up the ask
  // therefore has to return nothing.
  rig.play.within = () => {
    waits += 1;
    return waits === at ? act(rig) : undefined;
  };
  const ended = await rig.ask();
  // Copied before the rest settles, because other asks still running would raise the count.
  const taken = waits;
  await settled();
  return { ...rig, ended, waits: taken };
}

describe('within every wait of an ask', () => {
  it('a lock leaves no token, and the next ask gets a new one', async () => {
    // Waits are counted from 1, so 0 never matches: this undisturbed run only finds out how many
    // there are to go through.
    const { waits } = await interrupted(0, () => {});
    expect(waits).toBe(3);
    for (let at = 1; at <= waits; at += 1) {
      let later: Promise<unknown> = Promise.resolve();
      const { ended, requests, ask, disk, log } = await interrupted(at, rig => {
        rig.keeper.dropAccessTokens();
        // The workspace is open again before the provider has answered.
        later = rig.ask();
      });
      // The number of the wait is put into both sides so that a failure tells which one it was.
      expect({ at, ...ended }).toEqual({ at, ...refusal('NOT_READY') });
      expect(log.filter(line => line.startsWith('renewal-failed'))).toEqual([]);
      // A drop in the first wait comes before the request is sent, and the later ask can use its
      // answer. In the second and third wait the token under way is lost, so another renewal is
      // needed.
      const renewals = at === 1 ? 1 : 2;
      expect(await later).toMatchObject(served(renewals));
      expect(await ask()).toMatchObject(served(renewals));
      // What the provider gave beside the dropped token was kept.
      const presented = [...requests.map(({ form }) => form.refresh_token), kept(disk)];
      // Each request has to present the refresh token given by the one before, with the last one
      // on the disk. With two renewals that is the record's own token, then number 1, and number 2
      // kept; with one renewal the chain ends at number 1.
      const given = [mailRecord().refreshToken, refreshToken(1), refreshToken(2)];
      expect(presented).toEqual(given.slice(0, renewals + 1));
    }
  });

  it('a connect wins over the renewal', async () => {
    const record = mailRecord('microsoft', { refreshToken: 'of-the-new-connection' });
    for (let at = 1; at <= 3; at += 1) {
      const { ended, disk } = await interrupted(at, ({ connect, keeper, clock }) => {
        const connected = connect(record);
        // Once the new record is stored, the keeper is handed the token that came with the
        // connection. The interrupted ask must answer with this token 9 and not with the one from
        // its own renewal.
        void connected.then(() => keeper.seed(record, accessToken(9), clock.now() + 3_600_000));
      });
      expect({ at, ...ended }).toMatchObject({ at, ...served(9) });
      expect(disk.get('microsoft')).toEqual(record);
    }
  });

  it('a disconnect is not undone by the renewal', async () => {
    for (let at = 1; at <= 3; at += 1) {
      // `void` makes the action return nothing, so the ask runs on while the disconnect takes
      // place.
      const { ended, disk, ask } = await interrupted(at, rig => void rig.disconnect());
      expect({ at, ...ended }).toEqual({ at, ...refusal('NOT_CONNECTED') });
      // A renewal that writes its refresh token after the removal would bring the record back.
      expect(disk.size).toBe(0);
      expect(await ask()).toEqual(refusal('NOT_CONNECTED'));
    }
  });
});

it('an ask beside a disconnect waits for its end', async () => {
  const { play, ask, disconnect, disk, requests } = keeperRig();
  let answer: Promise<unknown> = Promise.resolve();
  play.within = wait => {
    // The ask starts while the removal is being written. If it did not wait, it could still find
    // the old record and send a request with it.
    if (wait === 'write') answer = ask();
  };
  await disconnect();
  expect(await answer).toEqual(refusal('NOT_CONNECTED'));
  expect([disk.size, requests.length]).toEqual([0, 0]);
});
