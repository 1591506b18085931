/*
 * Decides whether and how a workspace may be removed, and keeps the screen's progress in the
 * store. Opening picks a way of proof from the access state; an accepted PIN or recovery key is
 * held as a proof and moves the screen from 'proof' to 'word', and the typed word then spends that
 * proof and starts the run. Where nothing needs proving, the screen begins at 'word'. A lock, a
 * cancel or a change of access state takes the proof away before that. What an earlier removal
 * left has a path of its own: it is finished, or kept while the program starts again.
 */
import { refused } from '../../../../shared/coded-error.ts';
import type { CodedProblem } from '../../../../shared/contracts/local-window-contract.ts';
import { UI } from '../../../../shared/texts/window-texts.ts';
import type { LocalAccessSnapshot, ProofAnswer } from '../../access/access-snapshot.ts';
import type { LocalAccessState } from '../../access/access-states.ts';
import type { LocalWorkspaceAccess } from '../../access/workspace-access.ts';
import { REMOVAL_PROOF_MS, sameRemovalWord } from '../../removal/local-workspace-removal.ts';
import { codeOf } from '../application-core.ts';
import type { RemovalScreen } from '../application-state.ts';
import { problemOf } from '../state-store.ts';
import type { RemovalPorts } from './removal-ports.ts';
import { removalRun } from './removal-run.ts';

type ProofWay = RemovalScreen['proof'];

/** Good once, for the access state and the unlock in which it was given. */
interface HeldProof {
  readonly at: number;
  readonly state: LocalAccessState;
  readonly epoch: number | null;
}

export type RemovalFlow = ReturnType<typeof createRemovalFlow>;

/** The screen on which a person removes their whole workspace from this computer. */
export function createRemovalFlow(ports: RemovalPorts) {
  const { store, hooks, work, profile, access, clock, log } = ports;
  const run = hooks && removalRun(ports, hooks);
  let askedAtStart = false;
  let openedIn: LocalAccessState | null = null;
  let proof: HeldProof | null = null;
  // Goes up at each opening and closing, so that an answer asked for under an earlier screen can
  // be told apart and dropped.
  let generation = 0;
  // Set while a removal or its finishing goes on. Only a refusal puts it back to null; otherwise
  // it stays, so that nothing else can start before the program quits.
  let running: Promise<void> | null = null;
  let leftoverKept = false;

  const screen = () => store.current().removal ?? null;
  const accessState = () => access()?.snapshot().state ?? null;
  // Does nothing once the screen is closed, so a late change can't bring it back.
  const show = (change: Partial<RemovalScreen>) => {
    const open = screen();
    if (open) store.set({ removal: Object.freeze({ ...open, ...change }) });
  };

  // Null means that no removal can be offered now: there are no hooks, no vault is open, another
  // phase is shown, or a backup or restore is under way. Otherwise the access state decides, and
  // where no PIN can be asked for, only a confirmed recovery key will do.
  function proofWay(): ProofWay | null {
    const confirmed = ports.recoveryConfirmed();
    const { phase, operation } = store.current();
    if (!hooks || confirmed === null || phase !== 'workspace' || operation) return null;
    switch (accessState()) {
      case 'unlocked':
        return ports.workspaceOpen() ? 'pin' : null;
      case 'locked':
        return 'pin';
      case 'pin-unreadable':
      case 'pin-setup':
      case 'confirm-account':
        return confirmed ? 'key' : null;
      case 'first-run':
        // Nobody's data is here yet: no PIN, no confirmed key, no bound account.
        return confirmed ? 'key' : 'none';
      default:
        return null;
    }
  }

  function openRemoval(): boolean {
    const way = proofWay();
    if (way === null || running) return false;
    proof = null;
    generation += 1;
    // The screen holds for this state alone: follow closes it when a snapshot brings another.
    openedIn = accessState();
    store.set({
      removal: Object.freeze({
        step: way === 'none' ? 'word' : 'proof',
        proof: way,
        // Nobody types what would remove nothing.
        error: guardRefusal(),
        busy: false,
        keychain: hooks?.places.platform === 'darwin',
      }),
    });
    return true;
  }

  function close() {
    proof = null;
    openedIn = null;
    generation += 1;
    store.set({ removal: null });
  }

  function follow(snapshot: LocalAccessSnapshot): void {
    // A running removal keeps its screen, whatever state the access passes through.
    if (running) return;
    if (askedAtStart && snapshot.state !== 'starting') {
      // The wish is spent at the first state after 'starting', even if openRemoval then finds no
      // way of proof.
      askedAtStart = false;
      openRemoval();
    } else if (screen() && openedIn !== snapshot.state) {
      close();
    }
  }

  async function prove(
    way: ProofWay,
    ask: (opened: LocalWorkspaceAccess) => Promise<ProofAnswer>,
  ): Promise<void> {
    const opened = access();
    const shown = screen();
    if (!opened || shown?.step !== 'proof' || shown.proof !== way || shown.busy) return;
    const asked = { generation, state: opened.snapshot().state };
    show({ busy: true, error: null });
    const answer = await ask(opened).catch(() => refused('LOCAL_ACCESS_FAILED'));
    const { state } = opened.snapshot();
    // The screen may have been cancelled and opened again, or the state may have changed, while
    // the answer was awaited. Asked under generation 1, a cancel makes it 2 and a new opening 3,
    // so the old answer changes nothing.
    if (asked.generation !== generation || asked.state !== state) return;
    if (!answer.ok) {
      show({ busy: false, error: problemOf(answer) });
      return;
    }
    proof = { at: clock.elapsed(), state, epoch: opened.unlockedEpoch() };
    show({ step: 'word', busy: false, error: null });
  }

  function takeProof(): boolean {
    const held = proof;
    // Cleared before the checks, so a proof that fails them is spent as well. An age of exactly
    // REMOVAL_PROOF_MS still passes. The epoch catches a lock followed by a new unlock, where the
    // state reads 'unlocked' both times.
    proof = null;
    return (
      held !== null &&
      clock.elapsed() - held.at <= REMOVAL_PROOF_MS &&
      held.state === accessState() &&
      held.epoch === (access()?.unlockedEpoch() ?? null)
    );
  }

  // A wrong word is answered before the proof is taken, so a typo costs no second PIN. No await
  // stands between the look at running and its setting, so two calls can't start two removals: the
  // later one gets the promise of the first.
  async function removeWorkspace(typed: unknown): Promise<void> {
    if (running) return running;
    const shown = screen();
    if (!run || !hooks || shown?.step !== 'word' || shown.busy) return;
    if (!sameRemovalWord(typed, UI.removeWorkspaceWord[store.current().language])) {
      show({ error: Object.freeze({ code: 'LOCAL_REMOVAL_WORD_WRONG' }) });
      return;
    }
    const way = shown.proof;
    // No proof was asked for when this screen opened. If one would be needed by now, or no removal
    // can be offered any more, the screen closes.
    if (way === 'none' && proofWay() !== 'none') {
      close();
      return;
    }
    if (way !== 'none' && !takeProof()) {
      show({ step: 'proof', error: null });
      return;
    }
    const refusal = guardRefusal();
    if (refusal) {
      // The proof is already spent here, so the person must give it again, unless none was needed.
      show({ step: way === 'none' ? 'word' : 'proof', error: refusal });
      return;
    }
    show({ step: 'removing', busy: true, error: null });
    // Null means that the quit was asked for, so running stays set. A code sends the person back
    // to 'proof', as the old proof is gone. The way 'none' doesn't get there, since its run ends
    // in null.
    running = run.removeWorkspace(way).then(code => {
      if (code === null) return;
      running = null;
      show({ step: 'proof', busy: false, error: Object.freeze({ code }) });
    });
    return running;
  }

  // Whatever the check throws becomes one code. It is asked on opening and again right before the
  // deletion, so that the deletion rests on a fresh answer.
  function guardRefusal(): CodedProblem | null {
    try {
      if (hooks) work.check(profile, hooks.places);
      return null;
    } catch {
      return Object.freeze({ code: 'LOCAL_REMOVAL_REFUSED' });
    }
  }

  const unfinished = () => store.current().phase === 'removal-unfinished' && !store.current().busy;

  async function finishRemoval(): Promise<void> {
    if (running) return running;
    if (!run || !hooks || !unfinished()) return;
    const refusal = guardRefusal();
    if (refusal) {
      store.set({ lastError: refusal });
      return;
    }
    store.set({ busy: true, lastError: null });
    running = run.finishRemoval();
    return running;
  }

  async function keepWhatIsLeft(): Promise<void> {
    if (running || !unfinished()) return;
    // Set before the new start, so that unfinishedAtStart no longer holds it up. It lasts for this
    // run only; the ticket stays until vaultOpened drops it.
    leftoverKept = true;
    log('the unfinished removal is left as it is: the start goes on');
    await ports.startAgain();
  }

  /** Only now: whoever can't open what is left is offered at the next start to remove it. */
  function vaultOpened(): void {
    if (!leftoverKept || !work.ticketLeft(profile)) return;
    try {
      work.dropTicket(profile);
      log('what a removal had left was opened: its ticket went');
    } catch (error) {
      log(`a removal's ticket could not go (${codeOf(error)}): asked again at the next start`);
    }
  }

  return Object.freeze({
    operations: Object.freeze({
      removalOffered: () => hooks !== null,
      removalProofWay: proofWay,
      removalAvailable: () => !running && !screen() && proofWay() !== null,
      openRemoval,
      askRemovalAtStart() {
        askedAtStart = hooks !== null;
      },
      confirmRemovalPin: (pin: string) =>
        prove('pin', opened => opened.confirmPin(pin, 'remove-workspace')),
      confirmRemovalKey: (key: string) =>
        prove('key', opened => opened.confirmRecoveryKeyProof(key)),
      removeWorkspace,
      cancelRemoval() {
        if (!running && screen()) close();
      },
      finishRemoval,
      keepWhatIsLeft,
      // Resolves at once when no removal runs.
      removalSettled: (): Promise<void> => running ?? Promise.resolve(),
      removalUnderWay: () => running !== null,
    }),
    follow,
    /** A lock takes the proof away before it does anything else. */
    dropProof() {
      // The screen may still stand at 'word'; removeWorkspace then finds no proof and leads back
      // to 'proof'.
      proof = null;
    },
    vaultOpened,
    /** A start must ask the person before it makes anything of what a removal left. */
    unfinishedAtStart: () => hooks !== null && !leftoverKept && work.ticketLeft(profile),
  });
}
