/*
 * Runs the supervisor over real child processes that are killed, frozen or deaf, and judges the
 * outcome by their process ids. `supervised` builds a supervisor with short waits over three
 * copies of one small program; a test starts it, takes the `pids`, disturbs a process and waits
 * with `reached` for a phase. `lives` then tells whether an id still belongs to a process. Real
 * time passes here, so the tests poll or sleep instead of moving a clock.
 */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { describe, expect, it, onTestFinished } from 'vitest';
import { childProcessLauncher } from '../../../../../src/main/local/programs/child-process-launcher.ts';
import { LocalSupervisor } from '../../../../../src/main/local/programs/supervisor/local-supervisor.ts';
import type { SupervisorState } from '../../../../../src/main/local/programs/supervisor/supervisor-state.ts';
import { definition, NAMES } from './pretended-programs.ts';

const entry = fileURLToPath(new URL('../small-program.mjs', import.meta.url));
const key = Buffer.from('0123456789abcdef0123456789abcdef');

/** True child processes, with waits that a test can sit through. */
function supervised(args: readonly string[] = [], maxLaunches = 4) {
  const lines: string[] = [];
  const states: SupervisorState[] = [];
  const supervisor = new LocalSupervisor({
    children: NAMES.map(name =>
      definition(name, {
        launch: { entry, args, env: {} },
        readyTimeoutMs: 60_000,
        stopGraceMs: 300,
        killGraceMs: 200,
        restart: { maxLaunches, windowMs: 60_000, initialBackoffMs: 10, maxBackoffMs: 50 },
        // A busy computer may keep a sound program from answering for a while.
        health: { intervalMs: 200, timeoutMs: 2_000, maxMisses: 2 },
        // A copy for each payload keeps `key` itself untouched, as the last test still compares
        // with it.
        startPayload: () => ({ secrets: { key: Buffer.from(key) } }),
      }),
    ),
    launcher: childProcessLauncher(),
    hasSingleInstanceLock: () => true,
    onState: state => states.push(state),
    onOutputLine: (_, line) => lines.push(line),
  });
  // Runs after a failed test too, so that its children are not left behind.
  onTestFinished(() => supervisor.stop());
  const pids = () => supervisor.state().children.map(child => child.pid ?? expect.fail());
  const reached = async (phase: string) => {
    while (supervisor.state().phase !== phase) {
      if (supervisor.state().phase === 'failed') expect.fail(JSON.stringify(supervisor.state()));
      await new Promise(resolve => setTimeout(resolve, 10));
    }
  };
  return { supervisor, lines, states, pids, reached };
}

function lives(pid: number): boolean {
  try {
    // Signal 0 delivers nothing; it just checks the id, and the call throws when no such process
    // exists.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

// SIGKILL ends a process, so its exit can be noticed. SIGSTOP leaves it alive but silent, so it
// has to be found out by its missing health answers.
describe.each(['SIGKILL', 'SIGSTOP'] as const)('after %s', signal => {
  it.each([0, 1, 2])('of program %i, it and those after it run anew', async index => {
    const { supervisor, pids, reached } = supervised();
    await supervisor.start();
    const before = pids();
    process.kill(before[index] ?? 0, signal);
    await reached('recovering');
    await reached('running');
    const after = pids();
    // With index 1 the expected list is [true, false, false]: the program before the victim keeps
    // its process.
    expect(after.map((pid, at) => pid === before[at])).toEqual([0, 1, 2].map(at => at < index));
    expect(before.slice(index).filter(lives)).toEqual([]);
    await supervisor.stop();
    expect(after.filter(lives)).toEqual([]);
  });
});

it('comes back from kills at any moment', async () => {
  const { supervisor, pids, reached } = supervised([], 100);
  void supervisor.start();
  for (let kill = 0; kill < 30; kill += 1) {
    // Waits of 0, 37, 74, 21 ms and so on spread the kills over different moments of a restart,
    // yet are the same in each run.
    await new Promise(resolve => setTimeout(resolve, (kill * 37) % 90));
    const living = supervisor.state().children.flatMap(({ pid }) => pid ?? []);
    const victim = living[kill % Math.max(1, living.length)];
    // The state may still list a process that has just died, and process.kill would throw for it.
    if (victim !== undefined && lives(victim)) process.kill(victim, 'SIGKILL');
  }
  // Without this pause the phase might still read 'running' from before the last kill was noticed.
  await new Promise(resolve => setTimeout(resolve, 100));
  await reached('running');
  expect(pids().filter(lives)).toHaveLength(3);
});

it('stops programs that neither hear nor answer', async () => {
  const { supervisor, pids } = supervised(['deaf']);
  await supervisor.start();
  const all = pids();
  // A frozen process cannot act on a polite signal either, but SIGKILL still ends it.
  process.kill(all[1] ?? 0, 'SIGSTOP');
  await supervisor.stop();
  expect(all.filter(lives)).toEqual([]);
});

it.runIf(process.platform === 'linux')('shows no secret to those who list processes', async () => {
  const { supervisor, lines, pids } = supervised(['tell-secrets']);
  await supervisor.start();
  const shown = pids().map(pid =>
    ['cmdline', 'environ'].map(file => readFileSync(`/proc/${pid}/${file}`, 'latin1')).join(),
  );
  for (const text of shown) {
    expect(text).toContain('Kelvora Local');
    for (const form of ['latin1', 'hex', 'base64'] as const) {
      expect(text).not.toContain(key.toString(form));
    }
  }
  await supervisor.stop();
  // Each of the three programs printed its secret in three forms.
  expect(lines.join().match(/\[redacted\]/g)).toHaveLength(9);
});
