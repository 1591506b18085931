/*
 * Builds the package with the real script and looks at the result from outside. The first test
 * runs it on a virtual display in a home of its own: it must refuse debugging switches, run when
 * whole, and stop at a box once one byte differs. Its starts share one log and one error file, so
 * the order of the checks matters. The second test gives the script one unfit value after another
 * until a build succeeds.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, openSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createFeedFolder } from '../../development/updates/publisher.ts';
import { startVirtualDisplay } from '../../scripts/display.mjs';
import { GOOGLE_MAIL_CLIENT_ID } from '../../src/shared/build-values.ts';
import { UI } from '../../src/shared/texts/window-texts.ts';
import { lacks, signIn } from '../support/key-ring.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

test.skipIf(lacks.length > 0)(
  'the packaged program runs by itself, and no more once a byte of it has changed',
  async () => {
    // Far from the project, whose packages it must not need.
    const home = await temporaryFolder();
    const folder = join(home, 'program');
    execFileSync(process.execPath, ['scripts/package.mjs', folder], {
      env: { ...process.env, KELVORA_ACCOUNT_SERVICE: 'https://account.test' },
    });
    // One such letter, and Node keeps the whole text in twice the memory.
    for (const file of readdirSync(folder).filter(name => /^local-main.*js$/.test(name))) {
      // Takes up to 40 characters on either side, so that a failure shows where the letter stands.
      const wide = readFileSync(join(folder, file), 'utf8').match(/.{0,40}[^\0-\xff].{0,40}/);
      expect(wide).toBeNull();
    }
    const display = await startVirtualDisplay();
    onTestFinished(display.stop);
    await signIn(home);
    // HOME points to the temporary folder, so the display's authority file has to be named from
    // the real home unless the environment names it already.
    const env = {
      ...process.env,
      ...{ HOME: home, XDG_CONFIG_HOME: home, LANGUAGE: 'he', DISPLAY: display.name },
      XAUTHORITY: process.env.XAUTHORITY ?? join(homedir(), '.Xauthority'),
    };
    const log = join(home, 'Kelvora/vimra-local/logs/local-application.log');
    const said = () => (existsSync(log) ? readFileSync(log, 'utf8') : '');
    const errors = join(home, 'errors');
    function start(...words: string[]) {
      // Errors are appended, so starts add to one file until it is emptied.
      const program = spawn(process.execPath, [...words, join(folder, 'local-main.js')], {
        env,
        stdio: ['ignore', 'ignore', openSync(errors, 'a')],
      });
      onTestFinished(() => void program.kill('SIGKILL'));
      return program;
    }

    // It holds the keys, which a debugger could read. One may also be called at the last moment.
    const call = `process.prependListener('newListener',on=>on==='SIGUSR1'&&process.kill(process.pid,on))`;
    const tell = `process.env.NODE_DEBUG='http'`;
    for (const word of [
      '--inspect=0',
      ...[call, tell].map(js => `--import=data:text/javascript,${js}`),
    ])
      expect(await once(start(word), 'exit')).toEqual([1, null]);
    expect(said()).not.toContain('processes: running');
    expect(readFileSync(errors, 'utf8')).toContain('NODE_DEBUG is set');
    // Emptied because the refused starts may have mentioned the debugger, which the check after
    // the next start must not find.
    writeFileSync(errors, '');

    const whole = start();
    await expect.poll(said).toContain('processes: running');
    expect(said()).toMatch(/this build was made .*\+[0-9a-f]{8}\.[0-9a-f]{4}\)/);
    expect(said()).toMatch(/the package's \d+ files were checked whole/);
    // By default Node answers this signal by opening the debugger and saying so on stderr. The
    // second kill sends SIGTERM and ends the program.
    whole.kill('SIGUSR1');
    whole.kill();
    await once(whole, 'exit');
    expect(readFileSync(errors, 'utf8')).not.toContain('Debugger');

    const page = join(folder, 'local/pages/frontend/desktop.js');
    const script = readFileSync(page);
    // Only the last byte becomes a space. The length stays the same, so only a look at the content
    // can tell.
    writeFileSync(page, script.fill(' ', script.length - 1));
    const damaged = start();
    const xdotool = (...words: string[]) =>
      execFileSync('xdotool', words, { env, stdio: 'ignore' });
    // xdotool fails while there is no such window, which makes execFileSync throw and the poll try
    // again. Null is what it returns on success without output.
    await expect.poll(() => xdotool('search', '--name', UI.unavailableTitle.he)).toBeNull();
    await expect.poll(() => xdotool('key', 'Escape') ?? damaged.exitCode).toBe(1);
    expect(said()).toContain('start: LOCAL_PACKAGE_DAMAGED (file-content)');
    // The log goes on across starts, so the single match belongs to the whole program and the
    // damaged one never got that far.
    expect(said().match(/processes: running/g)).toHaveLength(1);
  },
);

test('a release is built only with values that it would take itself', async () => {
  const folder = await temporaryFolder();
  const program = join(folder, 'program');
  await createFeedFolder(folder, 'open', 'https://updates.kelvora.example');
  const updates = join(folder, 'build-values.json');
  const google = join(folder, 'google.json');
  // Called without an argument, as expect does below, it leaves the account service undefined, and
  // Node passes no such variable on. With pipes, what the script prints to stderr becomes part of
  // the thrown message.
  const release = (KELVORA_ACCOUNT_SERVICE?: string) =>
    execFileSync(process.execPath, ['scripts/package.mjs', program], {
      env: {
        ...process.env,
        KELVORA_ACCOUNT_SERVICE,
        KELVORA_UPDATES: updates,
        KELVORA_GOOGLE_CLIENTS: google,
      },
      stdio: 'pipe',
      encoding: 'utf8',
    });
  expect(() => release('http://127.0.0.1:20000')).toThrow('would refuse its account service');
  expect(release).toThrow('LOCAL_UPDATE_BUILD_INVALID download-page');
  const made = JSON.parse(readFileSync(updates, 'utf8'));
  const filledIn = {
    ...made,
    downloadPage: 'https://kelvora.example/download',
    windowsPublisher: '{"commonName":"K","organization":"K","country":"IL"}',
  };

  const values = (clientId: string) =>
    JSON.stringify({
      format: 'kelvora-local-google-clients/1',
      clients: [{ clientId, clientValue: 'GOCSPX-value' }],
    });
  writeFileSync(google, values('somebody-else'));
  // One that takes no updates needs nothing for them.
  writeFileSync(updates, JSON.stringify({ ...made, selfUpdate: 'off' }));
  // Reaching the Google clients shows that the missing download page no longer stops the build.
  expect(release).toThrow('would refuse its Google clients');
  writeFileSync(updates, JSON.stringify(filledIn));
  writeFileSync(google, values(GOOGLE_MAIL_CLIENT_ID));
  const said = release();
  expect(said).toContain('does not open, for it has no account service');
  expect(said).toContain('connects no Google drives');
  expect(readFileSync(join(program, 'local/google-clients.json'))).toEqual(readFileSync(google));
  for (const held of ['ws', 'preact'])
    expect(existsSync(join(program, 'local/node_modules', held, 'LICENSE'))).toBe(true);
});
