/*
 * Runs real child processes and real lock files to check how programs are started, heard and
 * ended, and how one start of the application keeps others out. Scripts are handed to Node itself,
 * so output, exit codes and messages cross true pipes. The lock tests share the `profile` helper,
 * whose `take` plays one start of the program on a common folder and collects in `told` what later
 * starts had to say.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type InstanceLockPorts, takeInstanceLock } from '../../src/platform/instance-lock.ts';
import { programs } from '../../src/platform/programs.ts';
import { takeLockFile } from '../../src/shared/lock-file.ts';
import { manualClock } from '../support/manual-clock.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

async function script(text: string) {
  const file = join(await temporaryFolder(), 'entry.mjs');
  writeFileSync(file, text);
  return file;
}

test('a supervised program has its own environment, hears what was said before it listened, and ends once', async () => {
  // The child listens only after 50 ms, while the message is posted at once, so it must be kept
  // until then.
  const entry = await script(`
    process.stdout.write('out');
    process.stderr.write('err');
    setTimeout(() => process.on('message', value => process.send({ value, env: process.env, args: process.argv.slice(2), title: process.title })), 50);
  `);
  const program = programs.fork(entry, ['one'], {
    env: { ONLY: 'this' },
    serviceName: 'Test engine',
  });
  onTestFinished(() => program.kill());
  const heard: unknown[] = [];
  const output = { stdout: '', stderr: '' };
  const exits: unknown[] = [];
  program.on('message', value => heard.push(value));
  program.on('output', (stream, bytes) => {
    output[stream] += Buffer.from(bytes).toString();
  });
  program.on('exit', code => exits.push(code));
  // JSON would turn the byte array into a plain object and drop `absent`; the match below needs
  // both to survive the way there and back.
  const value = { bytes: new Uint8Array([1, 2]), absent: undefined };
  program.postMessage(value);
  await expect.poll(() => heard).toHaveLength(1);
  expect(heard[0]).toMatchObject({
    value,
    args: ['one'],
    title: 'Test engine',
    env: { ONLY: 'this' },
  });
  expect((heard[0] as { env: object }).env).not.toHaveProperty('PATH');
  expect(output).toEqual({ stdout: 'out', stderr: 'err' });
  expect(program.pid).toBeTypeOf('number');
  program.kill();
  // A killed program has no exit code of its own, so null is reported.
  await expect.poll(() => exits).toEqual([null]);
  expect(program.pid).toBeUndefined();
  expect(() => program.postMessage(1)).toThrow('does not listen');
  // Killing what has already ended must not throw; the cleanup registered above does it once more.
  program.kill();
});

test('a program that cannot be started says so at once', () => {
  const start = () =>
    programs.fork('/none.js', [], { env: {}, serviceName: 'x', cwd: '/no/such/folder' });
  expect(start).toThrow('could not be started');
});

// Both the limit and excess output give code -1 with the output dropped; only `wasLate` tells them
// apart. `toEqual` overlooks undefined properties but not false, so the first two rows also
// require that `wasLate` is not set.
test.each([
  ['its output', 'console.log("שלום")', { code: 0, stdout: 'שלום\n' }],
  ['its own code', 'process.exitCode = 3; console.log("a")', { code: 3, stdout: 'a\n' }],
  ['the limit', 'setInterval(() => {}, 1000)', { code: -1, stdout: '', wasLate: true }],
  ['too much output', 'console.log("a".repeat(100_000))', { code: -1, stdout: '', wasLate: false }],
])('a program run to its end answers %s', async (name, text, result) => {
  // Only the row about the limit gets a short one; elsewhere a slow start of the process must not
  // count as late.
  const limitMs = name === 'the limit' ? 300 : 60_000;
  expect(await programs.run(process.execPath, ['-e', text], { limitMs })).toEqual(result);
  // A program that does not exist is an ordinary result here, not a rejection.
  expect((await programs.run('/no/such/program', [], { limitMs })).code).toBe(-1);
});

test('a program let go reads its input to the end', async () => {
  const file = join(await temporaryFolder(), 'input');
  const copy = `process.stdin.pipe(require('node:fs').createWriteStream(${JSON.stringify(file)}))`;
  await programs.startDetached(process.execPath, ['-e', copy], 'ticket');
  // Until the child has created the file the read throws, and the poll simply tries again.
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('ticket');
  await expect(programs.startDetached('/no/such/program', [])).rejects.toThrow();
});

/**
 * Throws as a file watcher does when the system has none left to give; the start must then notice
 * others without it.
 */
const noWatcher = () => {
  throw new Error('ENOSPC');
};
test.each<[string, InstanceLockPorts]>([
  ['', {}],
  [', though the system has no watcher left', { watch: noWatcher }],
])('one program holds a profile; another start is refused and told%s', async (_, ports) => {
  const { take, told } = await profile(ports);
  const lock = await take();
  expect(await take('--open', 'ב')).toBe('told');
  expect(told).toEqual([['--open', 'ב']]);
  // Releasing lets the third take succeed. The helper releases each lock again when the test ends,
  // so a second release has to be harmless.
  if (typeof lock === 'object') lock.release();
  expect(await take()).toBeTypeOf('object');
});

test('a second start is heard also where a full disk took none of its words', async () => {
  const { folder, take, told } = await profile({});
  await take();
  // An empty file is still a sign that someone started: it is told as a start with an empty list
  // of arguments.
  writeFileSync(join(folder, 'second-starts', 'empty.json'), '');
  await expect.poll(() => told).toEqual([[]]);
});

test('a start waits for whoever holds the profile, but not for ever', async () => {
  const clock = manualClock();
  const { folder, take } = await profile({ clock });
  // Holds the lock without listening for other starts, so the take below is neither let in nor
  // told.
  const letGo = takeLockFile(join(folder, 'instance.lock'));
  const silent = take();
  await clock.advance(5000);
  expect(await silent).toBe('unheard');
  // This start finds the lock held, is still waiting after one second, and gets the profile once
  // it is let go.
  const next = take();
  await clock.advance(1000);
  letGo?.();
  await clock.advance(1000);
  expect(await next).toBeTypeOf('object');
});

async function profile(ports: InstanceLockPorts) {
  const folder = await temporaryFolder();
  const told: (readonly string[])[] = [];
  return {
    ...{ folder, told },
    async take(...args: string[]) {
      const lock = await takeInstanceLock(folder, args, started => told.push(started), ports);
      if (typeof lock === 'object') onTestFinished(lock.release);
      return lock;
    },
  };
}

test('the words of a program at work come whole, though a letter comes in two pieces', async () => {
  // The letter ש is d7 a9 in UTF-8. Its bytes are written 100 ms apart, yet one output event must
  // come, so the first byte is held back until the second arrives.
  const write = (hex: string) => `process.stdout.write(Buffer.from('${hex}', 'hex'))`;
  const script = `${write('d7')}; setTimeout(() => { ${write('a9')}; process.exitCode = 3 }, 100)`;
  const program = programs.start(process.execPath, ['-e', script]);
  const heard: string[] = [];
  program.on('output', (stream, text) => heard.push(`${stream} ${text}`));
  expect(await program.exitCode).toBe(3);
  expect(heard).toEqual(['stdout ש']);
  await expect(programs.start('/no/such/program', []).exitCode).rejects.toThrow();
});
