/*
 * Checks the client that runs engine operations in a worker process, and the facade that turns the
 * worker's answers into typed results. Fake workers record what they are sent and speak only when
 * a test calls `say`, `answer` or `exit`. Operations go through one queue, so most tests call
 * `run`, let pending promises finish with `settled`, and then answer as the worker. Time passes
 * only through the manual clock. The facade tests replace `run` itself and need no worker.
 */
import { describe, expect, it, vi } from 'vitest';
import { engineWithWorker } from '../../../../src/main/local/engine/engine-facade.ts';
import {
  EngineWorkerClient,
  type EngineWorkerOptions,
} from '../../../../src/main/local/engine/engine-worker-client.ts';
import { exitLatch } from '../../../../src/main/local/programs/child-process-launcher.ts';
import type {
  ExitRecord,
  ProcessHandle,
} from '../../../../src/main/local/programs/process-launcher.ts';
import type { EngineModule } from '../../../../src/shared/contracts/engine-module.ts';
import type { Fields } from '../../../../src/shared/strict-read.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';

/**
 * The type of a request; messages about it add an ending, such as `-done`, `-failed`, `-progress`
 * or `-cancel`.
 */
const WORK = 'kelvora-local/engine-work';
const ENDED = { code: 'LOCAL_ENGINE_WORKER_ENDED' };

/** A client whose workers answer only what the test lets them say. */
function clientWith(options: Partial<EngineWorkerOptions> = {}) {
  const clock = manualClock();
  const log: string[] = [];
  const workers: FakeWorker[] = [];
  const client = new EngineWorkerClient({
    launcher: {
      kind: 'fake',
      launch() {
        // The first worker gets pid 100 and the next 101, so a log line tells which one it means.
        const worker = fakeWorker(100 + workers.length);
        workers.push(worker);
        return worker.handle;
      },
    },
    entry: '/engine/worker.js',
    environment: {},
    log: line => log.push(line),
    clock,
    ...options,
  });
  return { client, clock, log, workers };
}

type FakeWorker = ReturnType<typeof fakeWorker>;

function fakeWorker(pid: number) {
  const sent: Fields[] = [];
  const latch = exitLatch();
  // Killing ends the fake at once, so the client hears of the exit within the same call.
  const kill = vi.fn((_force: boolean) => latch.settle({ code: null, signal: null }));
  // Does nothing until the client sets its listener; words said before that are lost.
  let hear = (_message: unknown) => {};
  const handle: ProcessHandle = {
    pid,
    // The keys are wiped once they are sent, so a copy tells what the worker got.
    send: message => !latch.settled() && sent.push(structuredClone(message) as Fields) > 0,
    onMessage: listener => {
      hear = listener;
    },
    onExit: latch.onExit,
    onOutput: () => {},
    kill,
  };
  // Shortens the common start, so the message that ends a worker reads 'work-end'.
  const types = () => sent.map(({ type }) => String(type).replace(WORK, 'work'));
  return {
    handle,
    sent,
    types,
    kill,
    say: (message: unknown) => hear(message),
    // Answers the latest request. The exact match of the type skips a cancel message sent after
    // it.
    answer: (result: Fields = {}) =>
      hear({ type: `${WORK}-done`, id: sent.findLast(({ type }) => type === WORK)?.id, result }),
    exit: (exit: ExitRecord) => latch.settle(exit),
  };
}

const noKeys = () => ({});
/**
 * Fresh arrays at each call, since the client overwrites those it is given. A test can therefore
 * compare what was sent with a new `keys()`.
 */
const keys = () => ({ database: new Uint8Array(32).fill(1), backup: new Uint8Array(32).fill(2) });

describe('the worker client', () => {
  it('runs one operation after the other in one worker and ends it when it is idle', async () => {
    const { client, clock, log, workers } = clientWith();
    const first = client.run('chain-summary', noKeys, {});
    const second = client.run('estimate-backup', noKeys, {});
    await settled();
    // The second operation waits in the client and is not yet sent.
    expect(workers[0]?.sent).toHaveLength(1);
    // A failure told by the worker rejects this one run; the same worker then takes the next.
    workers[0]?.say({ type: `${WORK}-failed`, id: 1, code: 'LOCAL_ENGINE_LOCKED' });
    await expect(first).rejects.toMatchObject({ code: 'LOCAL_ENGINE_LOCKED' });
    await clock.advance(1400);
    workers[0]?.answer({ enough: true });
    expect(await second).toEqual({ enough: true });
    // Releasing sends the idle worker its end at once, so the third operation has to start a
    // second worker.
    client.release();
    const third = client.run('chain-summary', noKeys, {});
    await settled();
    workers[1]?.answer();
    await third;
    // A worker is idle for 1500 ms before it is told to end: nothing at 1499, the message one
    // millisecond later.
    await clock.advance(1499);
    expect(workers[1]?.types()).toEqual(['work']);
    await clock.advance(1);
    expect(workers[1]?.types()).toEqual(['work', 'work-end']);
    // This worker ignores the message, so it is killed by force within the next 5000 ms.
    await clock.advance(5000);
    expect(workers[1]?.kill).toHaveBeenCalledWith(true);
    // Numbers run on across workers: 1 and 2 went to the first, 3 to the second. The `undefined`
    // entries are the end messages, which carry no id.
    expect(workers.flatMap(({ sent }) => sent.map(({ id }) => id))).toEqual([
      1,
      2,
      undefined,
      3,
      undefined,
    ]);
    expect(log).toEqual([
      'the engine worker started for chain-summary (pid 100)',
      'the engine worker started for chain-summary (pid 101)',
    ]);
  });

  it('hands the keys over and wipes them, also when nothing is sent', async () => {
    const { client, workers } = clientWith();
    const given = keys();
    const work = client.run('back-up', () => given, {});
    await settled();
    expect(workers[0]?.sent[0]).toMatchObject({ secrets: keys() });
    workers[0]?.answer();
    await work;
    // `fileStorage` is no key that this operation takes, so the run is refused before sending. The
    // keys were already made by then and must be wiped all the same.
    const stray = { ...keys(), fileStorage: new Uint8Array(32).fill(3) };
    await expect(client.run('back-up', () => stray, {})).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_CONFIG_INVALID',
    });
    const wiped = new Uint8Array(32);
    // Five arrays in all: two from `given` and three from `stray`.
    expect([...Object.values(given), ...Object.values(stray)]).toEqual(Array(5).fill(wiped));
  });

  it('starts no worker whose launch would show a key', async () => {
    // The environment of a process can be read from outside it, so a key found there, even in its
    // base64url form and amid other text, stops the launch.
    const shown = Buffer.from(keys().backup).toString('base64url');
    const { client, workers } = clientWith({ environment: { PATH: `/bin:${shown}` } });
    const given = keys();
    await expect(client.run('back-up', () => given, {})).rejects.toMatchObject({
      code: 'LOCAL_ENGINE_CONFIG_INVALID',
    });
    expect(workers).toHaveLength(0);
    expect(given.backup).toEqual(new Uint8Array(32));
  });

  it('fails what a worker leaves unanswered and goes on with another', async () => {
    const { client, log, workers } = clientWith();
    const first = client.run('chain-summary', noKeys, {});
    await settled();
    // The exit comes while a request is open. It fails that request alone, and the next run gets a
    // new worker.
    workers[0]?.exit({ code: 9, signal: null });
    await expect(first).rejects.toMatchObject(ENDED);
    expect(log).toEqual(['the engine worker ended before it answered (exit 9)']);
    const second = client.run('chain-summary', noKeys, {});
    await settled();
    workers[1]?.answer();
    await second;
  });

  it('stops at once, with nothing run after it', async () => {
    const { client, log, workers } = clientWith();
    const running = client.run('chain-summary', noKeys, {});
    const waiting = client.run('chain-summary', noKeys, {});
    await settled();
    client.stop();
    await expect(running).rejects.toMatchObject(ENDED);
    // The waiting operation fails as well instead of starting a worker of its own.
    await expect(waiting).rejects.toMatchObject(ENDED);
    expect(workers).toHaveLength(1);
    // No 'work-end' is sent on a stop; the worker is killed without being asked first.
    expect(workers[0]?.types()).toEqual(['work']);
    expect(workers[0]?.kill).toHaveBeenCalledWith(true);
    expect(log).toEqual(['the engine worker was ended with the shell before it answered']);
  });

  it('starts no worker when the stop comes while the keys are made', async () => {
    const { client, workers } = clientWith();
    const work = client.run(
      'back-up',
      async () => {
        // Stops the client after the run has begun but before a worker exists, so the client has
        // to look again once the keys are there.
        client.stop();
        return keys();
      },
      {},
    );
    await expect(work).rejects.toMatchObject(ENDED);
    expect(workers).toHaveLength(0);
  });

  it('cancels once, by message or from the first moment', async () => {
    const { client, workers } = clientWith();
    const cancel = new AbortController();
    const work = client.run('restore', noKeys, {}, {}, cancel.signal);
    await settled();
    cancel.abort();
    // Checked without `settled`, so the message must go out within `abort` itself.
    expect(workers[0]?.sent[1]).toEqual({ type: `${WORK}-cancel`, id: 1 });
    workers[0]?.answer();
    await work;
    const late = client.run('restore', noKeys, {}, {}, cancel.signal);
    await settled();
    // A signal that is aborted beforehand marks the request as cancelled. Exactly one message
    // follows, with no separate cancel behind it.
    expect(workers[0]?.sent.slice(2)).toMatchObject([{ id: 2, cancelled: true }]);
    workers[0]?.answer();
    await late;
  });

  it('tells progress of the running operation alone, in its form', async () => {
    const { client, workers } = clientWith();
    // A listener that throws must not fail the operation or hold back later progress.
    const step = vi.fn(() => {
      throw new Error('a listener');
    });
    const bytes = vi.fn();
    const work = client.run('restore', noKeys, {}, { step, bytes });
    await settled();
    const progress = { type: `${WORK}-progress`, id: 1 };
    // Of the five messages two are passed on. The others carry a foreign id, a kind without a
    // listener here, or bytes without a total.
    workers[0]?.say({ ...progress, via: 'step', name: 'reading', done: 1 });
    workers[0]?.say({ ...progress, id: 2, via: 'step', name: 'reading' });
    workers[0]?.say({ ...progress, via: 'phase', name: 'opening' });
    workers[0]?.say({ ...progress, via: 'bytes', done: 1 });
    workers[0]?.say({ ...progress, via: 'bytes', done: 1, total: 2 });
    workers[0]?.answer();
    await work;
    expect(step).toHaveBeenCalledExactlyOnceWith({ step: 'reading', done: 1 });
    expect(bytes).toHaveBeenCalledExactlyOnceWith(1, 2);
  });
});

describe('the engine facade', () => {
  const roots = { root: '/engine', fileStoreRoot: '/files' };
  const source = { readEngineKeys: keys };
  const restored = { databaseFiles: 1, objects: 2, previousStoreKept: false };
  const proof = { objects: 2, proven: 1, damaged: 1 };

  function facadeAnswering(answer: Fields) {
    const run = vi.fn<EngineWorkerClient['run']>(async () => answer);
    // The module is empty, so what these tests call has to be answered through `run`.
    return { run, engine: engineWithWorker({} as EngineModule, { run }) };
  }

  // An absent proof breaks the form and counts as a worker that ended, while `null` is a valid
  // answer. Members beyond the known ones are dropped at both levels, and the text '2' is not
  // taken for a number.
  it.each<[string, Fields, unknown]>([
    ['no proof', restored, ENDED],
    ['a proof of nothing', { ...restored, proof: null }, { ...restored, proof: null }],
    [
      'more than is read',
      { ...restored, proof: { ...proof, more: 1 }, more: 1 },
      { ...restored, proof },
    ],
    ['a count as text', { ...restored, objects: '2', proof }, ENDED],
  ])('reads a restore with %s', async (_, answer, read) => {
    const { engine } = facadeAnswering(answer);
    const outcome = engine.restoreLocalWorkspace({ ...roots, archivePath: '/b', keys: source });
    if (read === ENDED) await expect(outcome).rejects.toMatchObject(ENDED);
    else expect(await outcome).toEqual(read);
  });

  it('takes no chain but its own, and sends what it was read from', async () => {
    const summary = { migrationCount: 0, chainSha256: 'a'.repeat(64), lastMigration: '' };
    const { run, engine } = facadeAnswering(summary);
    const chain = await engine.loadRepositoryMigrationChain('/chain');
    const options = { ...roots, backupFolder: '/backups', keys: source };
    // A copy with equal content is refused, because the chain is known by identity and not by its
    // members. `run` was called once, for loading, so the refusal came before any work was sent.
    await expect(
      engine.upgradeLocalWorkspace({ ...options, chain: { ...chain } }),
    ).rejects.toMatchObject({ code: 'LOCAL_ENGINE_CONFIG_INVALID' });
    expect(run).toHaveBeenCalledOnce();
    // The mocked answer is still the chain's summary, which need not fit an upgrade, so a
    // rejection is ignored; only the call counts.
    await engine.upgradeLocalWorkspace({ ...options, chain }).catch(() => {});
    // The third argument holds the fields sent: the chain goes as its folder and digest, and the
    // keys are not among them.
    expect(run.mock.calls[1]?.[2]).toEqual({
      ...roots,
      backupFolder: '/backups',
      chain: { migrationsRoot: '/chain', chainSha256: summary.chainSha256 },
    });
  });
});
