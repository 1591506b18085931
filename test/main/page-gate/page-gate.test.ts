/*
 * Checks the gate that decides whether a page's call, window, dialog or program launch may go
 * ahead. A gate reads the unlock epoch from one installed source, and on top of that it can be in
 * phase zero, cover, an idle-lock pass or a secret-entry hold, each with its own admitted channels
 * and refusal code. `unlockedGate` gives the tests a gate together with the object behind its
 * epoch, so they can lock and unlock between two questions. The later tests cover what begins and
 * ends in pairs, and what listeners hear of it.
 */
import { expect, test } from 'vitest';
import { createPageGate } from '../../../src/main/page-gate/page-gate.ts';
import { KELVORA_LOCAL } from '../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';

const REPORT = KELVORA_LOCAL.idleLock.report.channel;
const OUTCOME = KELVORA_LOCAL.idleLock.outcome.channel;
/**
 * In the table below, phase zero refuses this channel, while cover and secret entry let it pass.
 */
const LAY_VIEW = 'managed-browser:set-bounds';

/**
 * The gate reads `lock.epoch` through the closure at the time it is asked, so assigning to it
 * locks or unlocks the gate without another call.
 */
function unlockedGate() {
  const lock: { epoch: number | null } = { epoch: 7 };
  const gate = createPageGate();
  gate.installLocalPageGate({ unlockedEpoch: () => lock.epoch });
  return { gate, lock };
}

test('a gate without a sound source is locked', () => {
  const gate = createPageGate();
  expect(gate.pageCallRefusal('window:minimize')).toBe('LOCAL_GATE_LOCKED');
  expect(gate.pageWindowMayBeMade()).toBe(false);

  // A fraction, NaN, a string and a source that throws: the last JSON.parse fails when it is
  // called. Each doubtful answer has to count as locked.
  const answers = [() => 1.5, () => Number.NaN, () => JSON.parse('"7"'), () => JSON.parse('{')];
  for (const unlockedEpoch of answers) {
    const doubtful = createPageGate();
    doubtful.installLocalPageGate({ unlockedEpoch });
    expect(doubtful.pageGateEpoch()).toBeNull();
  }
});

test('only the first source counts', () => {
  const { gate } = unlockedGate();
  // The second source is turned down with false, and the next call still gets epoch 7, not 99.
  expect(gate.installLocalPageGate({ unlockedEpoch: () => 99 })).toBe(false);
  expect(gate.admitPageCall('window:minimize')).toBe(7);
});

type Gate = ReturnType<typeof createPageGate>;

// Each row holds a name, the step that starts the mode, and the refusal expected for each channel,
// where null means admitted. The channel `other` stands for one that the mode makes no exception
// for.
test.each<[string, (gate: Gate) => void, Record<string, string | null>]>([
  [
    'phase zero',
    gate => gate.beginLockPhaseZero(),
    {
      'work-guard:ack': null,
      'work-guard:result': null,
      [REPORT]: 'LOCAL_GATE_PHASE_ZERO',
      [OUTCOME]: 'LOCAL_GATE_PHASE_ZERO',
      [LAY_VIEW]: 'LOCAL_GATE_PHASE_ZERO',
    },
  ],
  [
    'phase zero that awaits the outcome',
    gate => gate.beginLockPhaseZero({ outcomeAdmitted: true }),
    { [OUTCOME]: null, [REPORT]: 'LOCAL_GATE_PHASE_ZERO', other: 'LOCAL_GATE_PHASE_ZERO' },
  ],
  [
    'cover',
    gate => gate.beginCoverMode(),
    {
      'work-guard:ack': null,
      [REPORT]: null,
      [OUTCOME]: 'LOCAL_GATE_COVERED',
      [LAY_VIEW]: null,
    },
  ],
  [
    'an idle-lock pass',
    gate => gate.beginIdleLockPass(),
    { 'work-guard:result': null, [OUTCOME]: null, [REPORT]: 'LOCAL_GATE_PASS' },
  ],
  [
    'secret entry',
    gate => gate.acquireSecretEntryHold(),
    {
      'work-guard:ack': 'LOCAL_GATE_SECRET_ENTRY',
      other: 'LOCAL_GATE_SECRET_ENTRY',
      [LAY_VIEW]: null,
    },
  ],
])('%s admits only what it waits for, and lapses at the next unlock', (_, begin, expected) => {
  const { gate, lock } = unlockedGate();
  begin(gate);
  for (const [channel, refusal] of Object.entries(expected)) {
    expect([channel, gate.pageCallRefusal(channel)]).toEqual([channel, refusal]);
    // An admitted call gets the epoch it was admitted under, here 7, and a refused one gets null.
    expect(gate.admitPageCall(channel)).toBe(refusal === null ? 7 : null);
  }
  lock.epoch = null;
  // The lock outranks the exceptions of a mode: a channel that was admitted a moment ago is
  // refused once the epoch is null.
  expect(gate.pageCallRefusal('work-guard:ack')).toBe('LOCAL_GATE_LOCKED');
  // A secret-entry hold ends by its own release function, which this row never calls, so it
  // outlives the lock and the check of the new epoch does not apply.
  if (gate.secretEntryHeld()) return;
  lock.epoch = 8;
  expect(gate.admitPageCall('other')).toBe(8);
  expect(gate.lockInProgress()).toBe(false);
});

test('cover keeps windows possible but refuses dialogs and program launches', () => {
  const { gate } = unlockedGate();
  const told: boolean[] = [];
  gate.onCoverModeChange(covered => told.push(covered));
  gate.beginCoverMode();
  // Begin and end are each called twice, yet the listener hears one true and one false, because it
  // is told of changes and not of calls.
  gate.beginCoverMode();
  expect(gate.pageWindowMayBeMade()).toBe(true);
  expect(gate.pageDialogRefusal()).toBe('LOCAL_DIALOG_COVERED');
  expect(gate.pageProgramLaunchRefused()).toBe(true);
  expect(gate.lockUnderWay()).toBe(false);
  gate.endCoverMode();
  gate.endCoverMode();
  expect(told).toEqual([true, false]);
  expect(gate.pageDialogsRefused()).toBe(false);
});

test('the end of an older pass leaves the current one standing', () => {
  const { gate, lock } = unlockedGate();
  const endOld = gate.beginIdleLockPass();
  lock.epoch = 8;
  const endNew = gate.beginIdleLockPass();
  // The first pass ends late, after a second one has begun under epoch 8. If its end cleared
  // whatever pass was current, calls would be admitted in the middle of the second.
  endOld();
  expect(gate.pageCallRefusal('other')).toBe('LOCAL_GATE_PASS');
  endNew();
  expect(gate.pageCallRefusal('other')).toBeNull();
});

test('holds are counted, and each is released once', () => {
  const { gate } = unlockedGate();
  const told: unknown[] = [];
  // This listener is registered first and throws, so the test also shows that the one after it
  // still gets its news.
  gate.onSecretEntryHoldChange(() => {
    throw new Error('a listener that fails');
  });
  gate.onSecretEntryHoldChange(held => told.push(held));
  gate.onPageDialogsChanged(open => told.push(open));

  const releases = [gate.acquireSecretEntryHold(), gate.acquireSecretEntryHold()];
  releases[0]?.();
  // Releasing the same hold again must not count, or the second hold would be lost with it.
  releases[0]?.();
  expect(gate.secretEntryHeld()).toBe(true);
  releases[1]?.();
  expect(gate.secretEntryHeld()).toBe(false);

  const close = [gate.pageFileDialogOpened(), gate.pageFileDialogOpened()];
  // Each end is called twice. The count still runs 1, 2, 1, 0 and not below zero. For holds, the
  // listener hears just the first acquire and the last release.
  for (const end of [...close, ...close]) end();
  expect(told).toEqual([true, false, 1, 2, 1, 0]);

  const endTeardown = gate.beginPageTeardown();
  expect(gate.lockUnderWay()).toBe(true);
  endTeardown();
  expect(gate.lockUnderWay()).toBe(false);
});

test('the first secret entry closes the open message boxes, and none that opens in answer', () => {
  const { gate } = unlockedGate();
  const signal = gate.localMessageBoxSignal();
  let next: AbortSignal | undefined;
  signal.addEventListener('abort', () => {
    // The new signal is fetched inside the abort handler. The gate must put a fresh one in place
    // before it aborts the old, or a box opened in answer would be closed at once.
    next = gate.localMessageBoxSignal();
  });
  gate.acquireSecretEntryHold();
  expect(signal.aborted).toBe(true);
  // A hold that joins a standing one aborts nothing, so `next` stays the current signal.
  gate.acquireSecretEntryHold();
  expect(next?.aborted).toBe(false);
  expect(gate.localMessageBoxSignal()).toBe(next);
});

test('only a sound zoom factor is remembered', () => {
  const { gate } = unlockedGate();
  const told: number[] = [];
  gate.onZoomApplied(factor => told.push(factor));
  // Zero, negative and non-finite factors change neither the remembered value nor what listeners
  // hear.
  for (const factor of [1.25, 0, -1, Number.NaN, Number.POSITIVE_INFINITY]) {
    gate.recordAppliedZoom(factor);
  }
  expect([gate.lastAppliedZoom(), told]).toEqual([1.25, [1.25]]);
});
