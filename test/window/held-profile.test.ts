/*
 * Starts the shipped program on a profile whose lock the test itself already holds, and checks
 * that it reports this and ends with code 1. With a virtual display a window has to tell of it and
 * is closed by key; without a screen the log alone has to.
 */
import { execFileSync, spawn } from 'node:child_process';
import { chmodSync, mkdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startVirtualDisplay } from '../../scripts/display.mjs';
import { takeLockFile } from '../../src/shared/lock-file.ts';
import { UI } from '../../src/shared/texts/window-texts.ts';
import { SHIPPED } from '../support/shipped.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

/** A start while somebody holds the profile who takes no message. */
async function startBesideHolder(screen: string) {
  const home = await temporaryFolder();
  const profile = join(home, 'Kelvora/vimra-local');
  mkdirSync(profile, { recursive: true });
  // As older versions made it, for all who use the computer.
  chmodSync(profile, 0o755);
  // Taken before the program starts, which would otherwise get the lock itself.
  const letGo = takeLockFile(join(profile, 'instance.lock'));
  onTestFinished(() => letGo?.());

  // The config home leads the program to the prepared profile, and the language fixes the window
  // title that is searched for.
  const env = { ...process.env, XDG_CONFIG_HOME: home, LANGUAGE: 'en', DISPLAY: screen };
  const program = spawn(process.execPath, [join(SHIPPED, 'local-main.js')], {
    env,
    stdio: 'ignore',
  });
  onTestFinished(() => void program.kill('SIGKILL'));
  const log = () => readFileSync(join(profile, 'logs/local-application.log'), 'utf8');
  return { profile, program, env, log };
}

test('whoever holds the profile without a word is told of, and nobody else comes to it', async () => {
  const display = await startVirtualDisplay();
  onTestFinished(display.stop);
  const { profile, program, env, log } = await startBesideHolder(display.name);
  const xdotool = (...words: string[]) => execFileSync('xdotool', words, { env, stdio: 'ignore' });
  // xdotool fails as long as it finds no such window, which makes the poll try again. Once it
  // succeeds the result is null, as its output is ignored.
  await expect.poll(() => xdotool('search', '--name', UI.unavailableTitle.en)).toBeNull();
  // The key press gives null, so the exit code is what gets compared. It is null while the program
  // runs, and the key is pressed again until it is 1.
  await expect.poll(() => xdotool('key', 'Escape') ?? program.exitCode).toBe(1);
  // The mask leaves only the permissions: 0o755 from before has to have become 0o700.
  expect(statSync(profile).mode & 0o777).toBe(0o700);
  expect(log()).toContain('LOCAL_SECOND_COPY');
});

test('the log tells of them also where there is no screen', async () => {
  const { program, log } = await startBesideHolder('');
  await expect.poll(() => program.exitCode).toBe(1);
  expect(log()).toContain('LOCAL_SECOND_COPY');
});
