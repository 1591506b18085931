/*
 * Drives the removal flow with ports that write a word into `seen`, so one array shows which
 * outside effects happened and in what order. A removal goes from `openRemoval` through a proof to
 * the typed word and `removeWorkspace`, while the screen is read from the store. Time moves only
 * through the manual clock, which decides when a proof is too old and when waiting for the account
 * service ends. The last group begins with a ticket left by a removal that did not finish.
 */
import { describe, expect, it, vi } from 'vitest';
import type { ProofAnswer } from '../../../../src/main/local/access/access-snapshot.ts';
import type { LocalAccessState } from '../../../../src/main/local/access/access-states.ts';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import { createRemovalFlow } from '../../../../src/main/local/application/removal/removal-flow.ts';
import type { RemovalPorts } from '../../../../src/main/local/application/removal/removal-ports.ts';
import { createStateStore } from '../../../../src/main/local/application/state-store.ts';
import { LocalRemovalError } from '../../../../src/main/local/removal/folder-guard.ts';
import { accessSnapshot } from '../../../support/application-state.ts';
import { manualClock } from '../../../support/manual-clock.ts';

function make({ confirmed = true, state = 'locked' as LocalAccessState, ticket = false } = {}) {
  const clock = manualClock();
  const store = createStateStore({ language: 'en', folderRoad: false, clock });
  const seen: string[] = [];
  const step = (name: string) => () => void seen.push(name);
  let epoch: number | null = state === 'unlocked' ? 1 : null;
  let now = state;
  // One mock answers for both the PIN and the recovery key, and it accepts by default. A test that
  // needs another answer or a late one arranges it for a single call.
  const confirmPin = vi.fn(async (): Promise<ProofAnswer> => ({ ok: true }));
  const access = {
    snapshot: () => accessSnapshot({ state: now }),
    unlockedEpoch: () => epoch,
    confirmPin,
    confirmRecoveryKeyProof: confirmPin,
  } as unknown as LocalWorkspaceAccess;
  const work = {
    check: vi.fn(),
    stageOne: vi.fn<RemovalPorts['work']['stageOne']>(async ({ ports }) => {
      // Calls the ports in the order the tests rely on: the computer is taken off the account,
      // then the processes stop, and only then is "delete" recorded. The wait for the account
      // service thus really takes place inside this stage.
      await ports.removeThisComputer();
      await ports.stopProcesses();
      seen.push('delete');
    }),
    data: vi.fn(async () => void seen.push('delete')),
    writeTicket: vi.fn(() => 'ticket'),
    installationScope: vi.fn(async () => void seen.push('delete installation')),
    // The answer is fixed for the run and does not change when the ticket is dropped, so a later
    // "no" from `unfinishedAtStart` has to come from the flow itself.
    ticketLeft: () => ticket,
    dropTicket: vi.fn(step('drop ticket')),
  };
  const flow = createRemovalFlow({
    store,
    hooks: {
      places: { platform: 'linux', appData: '/data', home: '/home' },
      appName: 'Kelvora',
      // `push` returns the new length, which is at least 1, so this records the step and reports
      // success at once.
      startFinishingMode: () => seen.push('stage 2') > 0,
      quit: step('quit'),
    },
    work,
    profile: '/data/Kelvora/vimra-local',
    access: () => access,
    client: () => ({
      current: () => ({
        accountId: 'a',
        deviceId: 'd',
        issuer: 'i',
        signupCompletedVia: '',
        signedInAtMs: 0,
      }),
      // Never settles, like a service that does not answer. The flow gets past it only when
      // `removeThisComputerWaitMs` has run out on the manual clock.
      removeDevice: () => new Promise(() => {}),
    }),
    recoveryConfirmed: () => confirmed,
    workspaceOpen: () => true,
    closePageWindows: async () => {},
    shutdown: async () => void seen.push('stop'),
    startAgain: async () => void seen.push('start'),
    clock,
    pid: 7,
    removeThisComputerWaitMs: 10_000,
    log: () => {},
  });
  store.set({ phase: 'workspace', access: access.snapshot() });
  // Changes what the access answers first, then the store, and tells the flow last, so that the
  // flow finds all three in agreement.
  const become = (next: LocalAccessState, nextEpoch: number | null = null) => {
    now = next;
    epoch = nextEpoch;
    store.set({ access: access.snapshot() });
    flow.follow(access.snapshot());
  };
  return {
    clock,
    store,
    flow,
    seen,
    work,
    confirmPin,
    become,
    screen: () => store.current().removal,
  };
}

describe('the removal screen', () => {
  // The PIN is asked for even where a recovery key is confirmed, as in "unlocked". The key steps
  // in where the PIN cannot be used, "none" means that the word alone is enough, and null means
  // that no removal is offered in that state.
  it.each<[LocalAccessState, boolean, string | null]>([
    ['unlocked', true, 'pin'],
    ['locked', false, 'pin'],
    ['pin-unreadable', true, 'key'],
    ['pin-setup', false, null],
    ['first-run', true, 'key'],
    ['first-run', false, 'none'],
    ['starting', true, null],
  ])('in "%s" with a key confirmed: %s asks for %s', (state, confirmed, way) =>
    expect(make({ state, confirmed }).flow.operations.removalProofWay()).toBe(way),
  );

  it('removes everything after a proof and the word, whoever does not answer', async () => {
    const { clock, flow, seen, screen } = make();
    expect(flow.operations.openRemoval()).toBe(true);
    await flow.operations.confirmRemovalPin('PIN');
    expect(screen()?.step).toBe('word');
    // A wrong word costs nothing but an error: the proof stays good, and the next attempt needs no
    // new PIN.
    await flow.operations.removeWorkspace('delet');
    expect(screen()?.error?.code).toBe('LOCAL_REMOVAL_WORD_WRONG');
    // Half a minute leaves the proof valid; the next test shows it refused after 60,001 ms.
    await clock.advance(30_000);
    // The space in front and the capital letter are accepted, so the word is compared without
    // regard to either.
    const removed = flow.operations.removeWorkspace(' Delete');
    expect(screen()?.step).toBe('removing');
    expect(flow.operations.removalUnderWay()).toBe(true);
    // Ends the wait for `removeDevice`, which never answers. Without this step `removed` would not
    // settle.
    await clock.advance(10_000);
    await removed;
    expect(seen).toEqual(['stop', 'delete', 'stage 2', 'quit']);
  });

  // Both rows lose the proof in a different way, by age or by `dropProof`, and must end alike:
  // back at the proof without an error, and with nothing stopped or deleted.
  it.each([
    ['an old proof', async (run: ReturnType<typeof make>) => run.clock.advance(60_001)],
    ['a lock since', async (run: ReturnType<typeof make>) => run.flow.dropProof()],
  ])('asks again after %s', async (_, happen) => {
    const run = make();
    run.flow.operations.openRemoval();
    await run.flow.operations.confirmRemovalPin('PIN');
    await happen(run);
    await run.flow.operations.removeWorkspace('delete');
    expect(run.screen()).toMatchObject({ step: 'proof', error: null });
    expect(run.seen).toEqual([]);
  });

  it('closes with the access state it was opened in, and a late answer changes nothing', async () => {
    const { flow, confirmPin, become, screen } = make({ state: 'unlocked' });
    let answer = (_: ProofAnswer) => {};
    // Keeps the first answer open, so that it can arrive after the screen it belonged to has
    // closed and another has opened.
    confirmPin.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    flow.operations.openRemoval();
    const proved = flow.operations.confirmRemovalPin('PIN');
    become('locked');
    expect(screen()).toBeNull();
    // A new epoch marks another unlock. The screen opened now is a second one, and the answer
    // meant for the first must neither move it to the word nor change its busy state.
    become('unlocked', 2);
    flow.operations.openRemoval();
    answer({ ok: true });
    await proved;
    expect(screen()).toMatchObject({ step: 'proof', busy: false });
  });

  it('stays when the guard refuses, before and inside the first stage', async () => {
    const { flow, work, screen, seen } = make({ state: 'first-run', confirmed: true });
    const refuse = () => {
      throw new LocalRemovalError('LOCAL_REMOVAL_REFUSED');
    };
    // Refuses during `openRemoval` itself: the screen still opens, but with the error on it.
    work.check.mockImplementationOnce(refuse);
    flow.operations.openRemoval();
    expect(screen()).toMatchObject({ error: { code: 'LOCAL_REMOVAL_REFUSED' } });
    flow.operations.cancelRemoval();
    // The first arrangement lets the check at opening pass and refuses at the next one; the second
    // refuses inside stage one. Each `Once` is used up within its own round, so the rounds do not
    // disturb each other.
    for (const arrange of [
      () => work.check.mockReturnValueOnce(null).mockImplementationOnce(refuse),
      () => work.stageOne.mockImplementationOnce(async () => refuse()),
    ]) {
      arrange();
      flow.operations.openRemoval();
      await flow.operations.confirmRemovalKey('KEY');
      await flow.operations.removeWorkspace('delete');
      expect(screen()).toMatchObject({
        step: 'proof',
        busy: false,
        error: { code: 'LOCAL_REMOVAL_REFUSED' },
      });
      flow.operations.cancelRemoval();
    }
    expect(seen).toEqual([]);
    // A refusal has to end the removal as well as show an error, or the flow would go on reporting
    // one under way.
    expect(flow.operations.removalUnderWay()).toBe(false);
  });

  it('removes an installation that never opened by the word alone', async () => {
    const { clock, flow, seen, screen } = make({ state: 'first-run', confirmed: false });
    flow.operations.openRemoval();
    expect(screen()).toMatchObject({ step: 'word', proof: 'none' });
    const removed = flow.operations.removeWorkspace('delete');
    await clock.advance(10_000);
    await removed;
    // There is no "stage 2" here: an installation that never opened is deleted through
    // `installationScope`, and the application quits straight afterwards.
    expect(seen).toEqual(['stop', 'delete installation', 'quit']);
  });
});

describe('a removal that did not finish', () => {
  function unfinished() {
    const run = make({ ticket: true });
    // The flow is asked first, as at a start, and the phase is set by hand because no application
    // is running around it.
    expect(run.flow.unfinishedAtStart()).toBe(true);
    run.store.set({ phase: 'removal-unfinished' });
    return run;
  }

  it('is asked about at every start until what it left was opened', async () => {
    const { flow, seen } = unfinished();
    // Opening the vault before the person has chosen to keep what is left must not drop the
    // ticket. The same call after the choice does, which is why "drop ticket" appears only at the
    // end.
    flow.vaultOpened();
    await flow.operations.keepWhatIsLeft();
    expect(flow.unfinishedAtStart()).toBe(false);
    expect(seen).toEqual(['start']);
    flow.vaultOpened();
    expect(seen).toEqual(['start', 'drop ticket']);
  });

  it('is finished though its second stage may never begin', async () => {
    const { flow, seen } = unfinished();
    await flow.operations.finishRemoval();
    // No "stop" comes before "delete", unlike in a full removal: the work goes on with the data
    // and does not repeat stage one.
    expect(seen).toEqual(['delete', 'stage 2', 'quit']);
  });
});
