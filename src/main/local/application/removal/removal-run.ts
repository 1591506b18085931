/*
 * Carries out a removal that the screen has accepted, or finishes one that was cut short, and then
 * asks for the quit. A workspace goes in two stages: the first runs here, the second in a process
 * of its own, started with a handover made from a written ticket. An installation that needed no
 * proof takes a shorter way, without ticket or second stage. Once stopping has begun, a failed
 * deletion is logged and the way to the quit goes on.
 */
import { safely } from '../../../../shared/guarded.ts';
import { within } from '../../../../shared/timers.ts';
import { LocalRemovalError } from '../../removal/folder-guard.ts';
import { removalHandover } from '../../removal/removal-ticket.ts';
import { codeOf } from '../application-core.ts';
import type { RemovalHooks, RemovalPorts } from './removal-ports.ts';

/** What a removal does from the accepted word to the quit. */
export function removalRun(ports: RemovalPorts, hooks: RemovalHooks) {
  const { work, profile, clock, pid, removeThisComputerWaitMs, log } = ports;

  /** The code of a refusal before anything was stopped or deleted; null once the quit is asked. */
  async function removeWorkspace(proof: 'pin' | 'key' | 'none'): Promise<string | null> {
    log('the workspace is being removed from this computer');
    if (proof === 'none') {
      await removeInstallation();
      hooks.quit();
      return null;
    }
    let stopping = false;
    try {
      await work.stageOne({
        profile,
        places: hooks.places,
        appName: hooks.appName,
        ports: {
          removeThisComputer,
          stopProcesses: () => {
            // Set before the first await, so that a failure within the shutdown already counts as
            // too late for a refusal.
            stopping = true;
            return stopEverything();
          },
          // Left empty because stopEverything closes the page windows itself, ahead of the
          // shutdown.
          closeWindows: () => {},
          runSecurity: hooks.runSecurity,
        },
      });
      log('the removal: stage 1 is done');
    } catch (error) {
      // The one way back to the screen: a LocalRemovalError while nothing has been stopped. Other
      // failures go on to stage two.
      if (error instanceof LocalRemovalError && !stopping) return error.code;
      log(`the removal: stage 1 stopped (${codeOf(error)}); stage 2 removes the rest`);
    }
    // Before the quit, as this process must write the ticket and start the other one.
    startStageTwo();
    hooks.quit();
    return null;
  }

  /** Nothing was opened in this run, so that nothing need be stopped. */
  async function finishRemoval(): Promise<void> {
    log('the unfinished removal is finished: its stage 2 starts again');
    try {
      const { places, appName, runSecurity } = hooks;
      await work.data({ profile, places, appName, runSecurity });
    } catch (error) {
      // A failure here is only logged, since stage two is started all the same.
      log(`the removal: the workspace could not be deleted here (${codeOf(error)})`);
    }
    startStageTwo();
    hooks.quit();
  }

  async function removeInstallation() {
    // Comes first, while nothing is stopped yet.
    await removeThisComputer();
    try {
      await stopEverything();
      await work.installationScope(profile, hooks.places);
      log('the installation, never opened, was removed');
    } catch (error) {
      log(`the installation could not be removed: ${codeOf(error)}`);
    }
  }

  async function stopEverything() {
    await ports.closePageWindows();
    await ports.shutdown();
  }

  function startStageTwo() {
    let handover: string;
    try {
      // The ticket comes before the process: if it can't be written, nothing is started and the
      // caller still quits.
      handover = removalHandover(work.writeTicket(profile, pid, clock.now()), pid);
    } catch {
      log('the removal: stage 2 could not start (its ticket was not written)');
      return;
    }
    // A throw counts as not started. The ticket stays written either way.
    const started = safely(() => hooks.startFinishingMode(handover), false);
    log(
      started
        ? 'the removal: stage 2 starts once Kelvora has ended'
        : 'the removal: stage 2 could not start',
    );
  }

  /** Best effort: the service may be out of reach, and the removal goes on all the same. */
  async function removeThisComputer() {
    const client = ports.client();
    const deviceId = safely(() => client?.current()?.deviceId, undefined);
    // Without a client or a known device there is nothing to take out of the account, so this ends
    // without a log line.
    if (!client || deviceId === undefined) return;
    try {
      const leaving = client.removeDevice(deviceId, { quietly: true });
      // The end is looked at first, as there is a value only when the call was done in time. A
      // refusal comes as a value with its code, while a throw lands in the catch.
      const answer = await within(leaving, removeThisComputerWaitMs, { clock });
      if (answer.end !== 'done') log('this computer could not leave the account now');
      else if (answer.value.ok) log('this computer left the account');
      else log(`this computer could not leave the account now: ${answer.value.code}`);
    } catch {
      log('this computer could not leave the account now');
    }
  }

  return Object.freeze({ removeWorkspace, finishRemoval });
}
