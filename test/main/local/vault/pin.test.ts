/*
 * Exercises the PIN store on a real folder with an in-memory key store and a clock that the tests
 * move. Most calls build a new store, so what one call leaves for the next has to pass through the
 * sealed files. Records that the store itself would not write are planted through a second sealed
 * folder over the same files. A quick hash stands in for scrypt except where its cost is the
 * subject.
 */
import { createHash, randomBytes, scryptSync } from 'node:crypto';
import { cp, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { sealedFolder } from '../../../../src/main/local/vault/sealed-folder.ts';
import { attemptsAfter } from '../../../../src/main/local/vault/unlock/attempts.ts';
import {
  type Derive,
  PIN_KDF,
  pinRecordBytes,
  readPinRecord,
  scryptDerive,
} from '../../../../src/main/local/vault/unlock/pin-record.ts';
import { checkPinRules } from '../../../../src/main/local/vault/unlock/pin-rules.ts';
import {
  localPinStore,
  type PinStoreOptions,
  UNLOCK_FILES,
} from '../../../../src/main/local/vault/unlock/pin-store.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

/**
 * Digits, an inner space and a letter outside ASCII, so the tests that use it cover more than
 * plain digits.
 */
const PIN = '493 Ωx';
const SECOND = 1000;
const INSTALLATION = '9b1f4c1e-2f64-4a52-8a39-0c5b7d0c1a11';

/**
 * The cost is hashed too, so deriving with another cost than the record's gives no match.
 */
const quickDerive: Derive = async (secret, salt, cost) =>
  createHash('sha256').update(secret).update(salt).update(JSON.stringify(cost)).digest();

/** One computer's unlock folder with a clock of its own; `store` is made anew as after a start. */
async function unlockFolder() {
  const directory = join(await temporaryFolder(), 'unlock');
  const keyStore = memoryKeyStore();
  // Stands still unless a test moves it, which makes the remaining waits exact.
  const clock = { now: Date.UTC(2026, 0, 1) };
  const store = (options: Partial<PinStoreOptions> = {}) =>
    localPinStore({
      directory,
      keyStore,
      installationId: INSTALLATION,
      now: () => clock.now,
      derive: quickDerive,
      ...options,
    });
  // Shares folder, format, file names, key store and installation with `store`, so the store can
  // open what is written here.
  const sealed = sealedFolder({
    directory,
    format: 'kelvora-unlock-sealed',
    files: UNLOCK_FILES,
    keyStore,
    installationId: INSTALLATION,
    now: Date.now,
  });
  return {
    directory,
    keyStore,
    clock,
    store,
    sealed,
    file: (name: string) => join(directory, name),
  };
}

function fail(): never {
  throw new Error('refused');
}

/**
 * Sits out the current wait before each attempt, so that each one is tested and counted instead of
 * being turned away. The wait earned by the last failure is left running: after 7 failures 300
 * seconds remain.
 */
async function failTimes(
  times: number,
  { clock, store }: Awaited<ReturnType<typeof unlockFolder>>,
) {
  for (let time = 0; time < times; time += 1) {
    clock.now += (await store().waitSeconds()) * SECOND;
    await store().verify('wrong');
  }
}

describe('the rules of a new PIN', () => {
  // Several rows break two rules and fix which one answers: 1025 times `x` is also too simple, but
  // its length is named. Digits of other scripts count by their value, so the Arabic and
  // full-width rows are refused as 654321 and 123456. A run of letters such as `abcdef` passes,
  // while a run of digits does not.
  it.each([
    [undefined, 'LOCAL_PIN_CHARACTERS'],
    ['12345', 'LOCAL_PIN_TOO_SHORT'],
    ['x1'.repeat(33), 'LOCAL_PIN_TOO_LONG'],
    ['x'.repeat(1025), 'LOCAL_PIN_TOO_LONG'],
    ['4931x\ud800', 'LOCAL_PIN_CHARACTERS'],
    [' 493120', 'LOCAL_PIN_CHARACTERS'],
    ['4931\u200d20', 'LOCAL_PIN_CHARACTERS'],
    ['4931\u202820', 'LOCAL_PIN_CHARACTERS'],
    ['777777', 'LOCAL_PIN_TOO_SIMPLE'],
    ['ababab', 'LOCAL_PIN_TOO_SIMPLE'],
    ['493493', 'LOCAL_PIN_TOO_SIMPLE'],
    ['234567', 'LOCAL_PIN_TOO_SIMPLE'],
    ['٦٥٤٣٢١', 'LOCAL_PIN_TOO_SIMPLE'],
    ['１２３４５６', 'LOCAL_PIN_TOO_SIMPLE'],
    ['abcdef', null],
    ['135791', null],
    ['493 120', null],
    ['😀😁🎈x1y', null],
  ])('%j: %s', (pin, code) => {
    const answer = checkPinRules(pin);
    expect(answer.ok ? null : answer.code).toBe(code);
  });
});

describe('a recovery key that was typed just before a start', () => {
  // The numbers are the seconds by which the wall clock and the uptime move. Both must agree that
  // less than ten minutes have passed: 540 counts and 600 does not. A clock set back to look one
  // minute old is betrayed by an uptime that grew by 86,400, and an uptime that fell from 5000 to
  // 4999 means a new start.
  it.each([
    ['9 minutes later', 540, 540, true],
    ['10 minutes later', 600, 600, false],
    ['with the clock set back', -1, 60, false],
    ['with the clock set back to that time', 60, 86_400, false],
    ['after the computer was started anew', 60, -1, false],
  ])('counts once: %s', async (_, later, running, counts) => {
    const { clock, store } = await unlockFolder();
    let uptime = 5000;
    const next = () => store({ uptime: () => uptime });
    expect(await next().takeRecoveryProof()).toBe(false);
    await next().keepRecoveryProof();
    clock.now += later * SECOND;
    uptime += running;
    expect(await next().takeRecoveryProof()).toBe(counts);
    // Puts both clocks back to the moment of keeping. The proof would be fresh again, so the
    // refusal below shows that the first taking used it up, even where it answered false.
    [clock.now, uptime] = [clock.now - later * SECOND, 5000];
    expect(await next().takeRecoveryProof()).toBe(false);
  });
});

describe('a PIN', () => {
  it('opens in every way of typing it, also after a new start', async () => {
    const { store } = await unlockFolder();
    expect(await store().state()).toBe('none');
    expect(await store().verify(PIN)).toEqual({ ok: false, code: 'LOCAL_PIN_NOT_SET' });
    // Mixes five full-width digits with an ASCII zero; the same PIN then opens in ASCII and in
    // Arabic-Indic digits.
    expect(await store().setPin('４９３１２0')).toEqual({ ok: true });
    expect(await store().state()).toBe('set');
    expect(await store().verify('493120')).toEqual({ ok: true });
    expect(await store().verify('٤٩٣١٢٠')).toEqual({ ok: true });
  });

  // The last column is how many forms are hashed until one matches. A PIN set with the plain quote
  // matches in the first form; one set with the Hebrew sign matches only in the second.
  it.each([
    ['493דו"ח', '493דו״ח', 1],
    ['493דו״ח', '493דו"ח', 2],
    ["493צ'ק", '493צ׳ק', 1],
    ['493צ׳ק', "493צ'ק", 2],
    ['493צ׳ק', '٤٩٣צ׳ק', 2],
  ])('set as %s before its signs counted as one opens by %s', async (former, typed, hashes) => {
    const { store, sealed } = await unlockFolder();
    const salt = randomBytes(16);
    const hash = await quickDerive(Buffer.from(former), salt, PIN_KDF);
    const record = pinRecordBytes({ cost: PIN_KDF, salt, hash }, Date.now());
    await sealed.write('unlock-pin', record);
    // Without a counter the store would ask for a wait of half an hour, so one has to be planted
    // beside the PIN.
    await sealed.write('unlock-attempts', Buffer.from(JSON.stringify(attemptsAfter(3, 0))));

    const derive = vi.fn(quickDerive);
    expect(await store({ derive }).verify(typed)).toEqual({ ok: true });
    // A match in the second form is stored again under the first, which costs one more hash: 2 + 1
    // = 3 calls, against 1 + 0 = 1. Afterwards the former spelling needs a single hash.
    const renewal = hashes - 1;
    expect(derive).toHaveBeenCalledTimes(hashes + renewal);
    derive.mockClear();
    expect(await store({ derive }).verify(former)).toEqual({ ok: true });
    expect(derive).toHaveBeenCalledTimes(1);
  });

  it('is tested one at a time', async () => {
    const { store } = await unlockFolder();
    const pins = store();
    const setting = pins.setPin(PIN);
    expect(await pins.verify(PIN)).toEqual({ ok: false, code: 'LOCAL_PIN_BUSY' });
    // The rules are checked before the store looks whether it is busy, so a bad PIN gets its own
    // answer even now.
    expect(await pins.setPin('12345')).toEqual({ ok: false, code: 'LOCAL_PIN_TOO_SHORT' });
    await setting;
    expect(await pins.verify(PIN)).toEqual({ ok: true });
  });

  it('is set once it is kept, also when its counter cannot be written any more', async () => {
    const { store, keyStore } = await unlockFolder();
    await store().setPin('493120');
    const { seal } = keyStore;
    // The first seal works and the second fails, which keeps the PIN but not its new counter.
    // Later seals are real again.
    vi.spyOn(keyStore, 'seal').mockImplementationOnce(seal).mockImplementationOnce(fail);
    expect(await store().setPin(PIN)).toEqual({ ok: true });
    expect(await store().verify(PIN)).toEqual({ ok: true });
  });

  it('earns longer waits, in which even the right one is not tested', async () => {
    const on = await unlockFolder();
    await on.store().setPin(PIN);
    const waits: (number | undefined)[] = [];
    for (let failure = 1; failure <= 11; failure += 1) {
      // Tried in two forms, and counted once.
      const answer = await on.store().verify('wrong"');
      expect(answer).toMatchObject({ ok: false, code: 'LOCAL_PIN_WRONG' });
      waits.push(answer.ok ? undefined : answer.retryAfterSeconds);
      // Advances by exactly the wait, so the next attempt is tested at the first moment it is
      // allowed.
      on.clock.now += (waits.at(-1) ?? 0) * SECOND;
    }
    expect(waits).toEqual([0, 0, 0, 0, 30, 60, 300, 900, 1800, 3600, 3600]);

    await on.store().verify('wrong!');
    // 3600 seconds less 10.001 leave 3589.999, which is rounded up to 3590: the answer must not
    // name a time that is too early.
    on.clock.now += 10 * SECOND + 1;
    const early = { ok: false, code: 'LOCAL_PIN_WAIT', retryAfterSeconds: 3590 };
    expect(await on.store().verify(PIN)).toEqual(early);
    on.clock.now += 3590 * SECOND;
    expect(await on.store().verify(PIN)).toEqual({ ok: true });
    // The right PIN has cleared the count, so this is a first failure again.
    expect(await on.store().verify('wrong!')).toMatchObject({ retryAfterSeconds: 0 });
  });

  it('counts an attempt that was cut short', async () => {
    const on = await unlockFolder();
    await on.store().setPin(PIN);
    await failTimes(4, on);
    // Never settles, like a program that ends while it hashes. Once it has been called the attempt
    // must already be on disk: four failures and this one make five, hence 30 seconds.
    const hashing = vi.fn<Derive>(() => new Promise(() => {}));
    void on.store({ derive: hashing }).verify('wrong!');
    await expect.poll(() => hashing).toHaveBeenCalled();
    expect(await on.store().verify(PIN)).toMatchObject({
      code: 'LOCAL_PIN_WAIT',
      retryAfterSeconds: 30,
    });
  });

  it('waits anew when the clock is set back', async () => {
    const on = await unlockFolder();
    await on.store().setPin(PIN);
    await failTimes(7, on);
    // One day back. The wait starts over at its full 300 seconds instead of lasting a day longer,
    // and then runs down by the new clock.
    on.clock.now -= 24 * 3600 * SECOND;
    expect(await on.store().waitSeconds()).toBe(300);
    expect(await on.store().verify(PIN)).toMatchObject({ retryAfterSeconds: 300 });
    on.clock.now += 299 * SECOND;
    expect(await on.store().verify(PIN)).toMatchObject({ retryAfterSeconds: 1 });
    on.clock.now += SECOND;
    expect(await on.store().verify(PIN)).toEqual({ ok: true });
  });

  // A counter that cannot be read must not count as zero failures, or deleting it would end a
  // wait. The exchanged file is properly sealed, but for another purpose.
  it.each([
    ['deleted', (file: string) => rm(file)],
    ['torn', (file: string) => writeFile(file, '{')],
    ['exchanged', (file: string) => cp(join(file, '..', 'pin.sealed'), file)],
  ])('waits half an hour when the counter was %s', async (_, harm) => {
    const { store, file, clock } = await unlockFolder();
    await store().setPin(PIN);
    await harm(file('attempts.sealed'));
    expect(await store().waitSeconds()).toBe(1800);
    expect(await store().verify(PIN)).toMatchObject({ retryAfterSeconds: 1800 });
    clock.now += 1000 * SECOND;
    expect(await store().verify(PIN)).toMatchObject({ retryAfterSeconds: 800 });
  });

  it('is unreadable, never unset, when its file cannot be opened', async () => {
    const { store, file, keyStore } = await unlockFolder();
    await store().setPin(PIN);
    await cp(file('attempts.sealed'), file('pin.sealed'));
    expect(await store().state()).toBe('unreadable');
    // Setting a PIN replaces the unreadable file, so the foreign installation below meets a good
    // one and fails by its id alone.
    await store().setPin(PIN);
    const foreign = store({ installationId: '00000000-2f64-4a52-8a39-0c5b7d0c1a11' });
    expect(await foreign.state()).toBe('unreadable');
    keyStore.loseKey();
    expect(await store().verify(PIN)).toEqual({ ok: false, code: 'LOCAL_PIN_UNREADABLE' });
    keyStore.protection = 'unavailable';
    const refusal = { ok: false, code: 'LOCAL_PIN_KEYSTORE_UNAVAILABLE' };
    expect(await store().verify(PIN)).toEqual(refusal);
    expect(await store().setPin(PIN)).toEqual(refusal);
    // `state` rejects where `verify` and `setPin` answer with a refusal, so a caller has to handle
    // both.
    await expect(store().state()).rejects.toMatchObject({ code: 'LOCAL_KEYSTORE_UNAVAILABLE' });
  });

  it('costs 128 MiB off the event loop; an older record is renewed once it matches', async () => {
    const { store, sealed } = await unlockFolder();
    const salt = randomBytes(16);
    // scrypt needs about 128 × n × r bytes: 16 MiB here, and 128 MiB for the n of 131,072 expected
    // after the renewal.
    const cost = { n: 16_384, r: 8, p: 1 };
    // Its digits still counted in their own script.
    const former = '٤٩٣ Ωx';
    const hash = scryptSync(former, salt, 32, { N: cost.n });
    await sealed.write('unlock-pin', pinRecordBytes({ cost, salt, hash }, Date.now()));
    await sealed.write('unlock-attempts', Buffer.from(JSON.stringify(attemptsAfter(0, 0))));

    const ticks = vi.fn();
    // Timers run only while the event loop is free, so more than ten ticks show that hashing did
    // not block it.
    const ticking = setInterval(ticks, 5);
    expect(await store({ derive: scryptDerive }).verify(former)).toEqual({ ok: true });
    clearInterval(ticking);
    expect(ticks.mock.calls.length).toBeGreaterThan(10);

    const stored = await sealed.read('unlock-pin');
    const record = stored.ok ? readPinRecord(stored.value) : null;
    expect(record?.cost).toEqual({ n: 131_072, r: 8, p: 1 });
    expect(record?.salt).not.toEqual(salt);
    expect(await store({ derive: scryptDerive }).verify(PIN)).toEqual({ ok: true });
  });

  it.each([
    ['a cost that no check could bear', { n: 2 ** 19 }],
    ['a cost that is no power of two', { n: 100_000 }],
    ['a salt without its fill', { salt: randomBytes(16).toString('base64').slice(0, 22) }],
    ['a member too many', { more: 1 }],
  ])('is unreadable with %s', async (_, change) => {
    const { store, sealed } = await unlockFolder();
    // Starts from a valid record and changes one member, so the refusal can be put down to that
    // change. Cutting the salt to 22 characters removes just the `==` at its end.
    const made = pinRecordBytes({ cost: PIN_KDF, salt: randomBytes(16), hash: randomBytes(32) }, 0);
    const record = { ...JSON.parse(made.toString()), ...change };
    await sealed.write('unlock-pin', Buffer.from(JSON.stringify(record)));
    expect(await store().state()).toBe('unreadable');
  });
});

describe('the account standing', () => {
  it('names the account that was deleted', async () => {
    const { store } = await unlockFolder();
    expect(await store().deletedAccount()).toBeNull();
    await store().recordDeletedAccount('0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11');
    expect(await store().deletedAccount()).toBe('0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11');
  });

  it('tells by which address the person knows the account', async () => {
    const { store } = await unlockFolder();
    expect(await store().shownAccount()).toBeNull();
    const shown = {
      accountId: '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11',
      maskedEmail: 'no•••@example.org',
    };
    await store().recordShownAccount(shown);
    expect(await store().shownAccount()).toEqual(shown);
  });

  it('is kept until it is taken back', async () => {
    const { store, directory } = await unlockFolder();
    expect(await store().accountStanding()).toBeNull();
    // Zero is refused before anything is written, as the empty folder shows; taking a standing
    // back is done with null.
    await expect(store().recordAccountStanding(0)).rejects.toThrow(RangeError);
    expect(await readdir(directory)).toEqual([]);
    await store().recordAccountStanding(1234);
    expect(await store().accountStanding()).toBe(1234);
    await store().recordAccountStanding(null);
    expect(await store().accountStanding()).toBeNull();
  });
});

it('opens nothing under another key of the same installation', async () => {
  const { store } = await unlockFolder();
  // Key store and installation are the same for both stores, so the key id alone separates them. A
  // PIN kept without a key id, as at the end, still opens for a store that has one.
  await store({ keyId: 'forged' }).setPin('481516');
  expect(await store({ keyId: 'own' }).state()).toBe('unreadable');
  expect(await store({ keyId: 'own' }).verify('481516')).toMatchObject({
    code: 'LOCAL_PIN_UNREADABLE',
  });
  await store().setPin('481516');
  expect(await store({ keyId: 'own' }).verify('481516')).toEqual({ ok: true });
});
