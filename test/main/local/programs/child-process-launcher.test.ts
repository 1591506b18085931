/*
 * Tests the launcher from two sides. The first group starts a real small program and talks to it
 * over its port, which shows what arrives there. The second puts a fake child under the launcher,
 * so that signals and exits can be counted for a chosen platform without a real process.
 */
import { fileURLToPath } from 'node:url';
import { describe, expect, it, onTestFinished } from 'vitest';
import { childProcessLauncher } from '../../../../src/main/local/programs/child-process-launcher.ts';
import type { ExitRecord } from '../../../../src/main/local/programs/process-launcher.ts';
import { emitter, heard } from '../../../../src/platform/events.ts';
import type { SupervisedProgramEvents } from '../../../../src/platform/programs.ts';

describe('a launched program', () => {
  const launcher = childProcessLauncher();
  const launch = (args: string[] = [], cwd?: string) => {
    const handle = launcher.launch({
      name: 'engine',
      entry: fileURLToPath(new URL('small-program.mjs', import.meta.url)),
      args,
      env: { ONLY: 'this' },
      ...(cwd ? { cwd } : {}),
    });
    // The kill is forced because a deaf program ignores SIGTERM and would outlive a failed test.
    onTestFinished(() => handle.kill(true));
    return { handle, exit: new Promise<ExitRecord>(resolve => handle.onExit(resolve)) };
  };

  it('gets its environment alone and speaks on its port', async () => {
    const { handle, exit } = launch(['deaf']);
    const answer = new Promise(resolve => handle.onMessage(resolve));
    // Bytes cross the port as base64 under $bytes: 1, 2, 3 becomes 'AQID'.
    expect(handle.send({ type: 'echo', key: new Uint8Array([1, 2, 3]) })).toBe(true);
    expect(await answer).toEqual({
      message: { type: 'echo', key: { $bytes: 'AQID' } },
      argv: ['deaf'],
      env: { ONLY: 'this' },
      title: 'Kelvora Local engine',
    });
    handle.kill(true);
    await exit;
    expect(handle.send({ type: 'echo' })).toBe(false);
    // A listener added after the exit still gets the same record, so callers need not register in
    // time.
    expect(await new Promise(resolve => handle.onExit(resolve))).toEqual(await exit);
  });

  it('tells its exit code', async () => {
    expect(await launch(['crash-at-once']).exit).toEqual({ code: 3, signal: null });
  });

  it('is refused by a throw when the platform cannot start it', () => {
    // The missing folder must show as a throw from launch itself, not as a later exit.
    expect(() => launch([], '/no/such/folder')).toThrow();
  });
});

describe('the launcher over its platform', () => {
  const launched = (platform: NodeJS.Platform) => {
    const calls: unknown[] = [];
    const events = emitter<SupervisedProgramEvents>();
    const child = {
      ...heard(events),
      pid: 7,
      postMessage: (sent: unknown) => calls.push(sent),
      kill: () => calls.push('terminate'),
    };
    const handle = childProcessLauncher(() => child, {
      platform,
      // The arguments are stored as an array, which tells a signal to the pid from the child's own
      // kill, stored as a text.
      killPid: (...kill) => calls.push(kill),
    }).launch({ name: 'engine', entry: '/x', args: [], env: {} });
    return { handle, calls, exit: (code: number) => events.tell('exit', code) };
  };

  it.each([
    ['linux' as const, false, 'terminate'],
    ['linux' as const, true, [7, 'SIGKILL']],
    ['win32' as const, true, 'terminate'],
  ])('on %s, forced %s', (platform, force, call) => {
    const { handle, calls, exit } = launched(platform);
    handle.kill(force);
    exit(0);
    // After the exit a kill must do nothing, because the system may have given pid 7 to another
    // process.
    handle.kill(force);
    expect(calls).toEqual([call]);
  });

  it('does not send what is nested too deeply, nor to a program that is gone', () => {
    const { handle, calls, exit } = launched('linux');
    // Ten nested arrays are more than the port takes, so send returns false and the child gets no
    // message.
    expect(handle.send(JSON.parse(`${'['.repeat(10)}1${']'.repeat(10)}`))).toBe(false);
    exit(1);
    // The first exit counts: the listener added below hears 1, not 2, and hears it before onExit
    // returns.
    exit(2);
    expect(handle.send('late')).toBe(false);
    expect(calls).toEqual([]);
    handle.onExit(exited => calls.push(exited.code));
    expect(calls).toEqual([1]);
  });
});
