/*
 * Starts a real window host amid files and variables that were set for other programs, and checks
 * that its pages are no weaker for it, that a PIN sent by a page stays out of its error output,
 * and that its processes would leave no memory image. `prepare` plants all of this in the user
 * data folder and sets the two paths that the tests read later. The host starts through a shell
 * that sends its error output to `said`. What the running processes were really given is read from
 * /proc.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:https';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Desktop } from '../../src/platform/desktop.ts';
import { safely } from '../../src/shared/guarded.ts';
import { processesBelow } from '../support/processes.ts';
import { portOf } from './port-of.ts';
import { certificateOf } from './private-site.ts';
import { HOST_FOLDER, realDesktop, WINDOW_HOST } from './real-desktop.ts';

const WEAKENING = ['QTWEBENGINE_REMOTE_DEBUGGING', 'QTWEBENGINE_DISABLE_SANDBOX', 'SSLKEYLOGFILE'];
/** As `pip install --user` would. */
const INSTALL = `
import pathlib, qt, site
for binding in qt.BINDINGS:
    folder = pathlib.Path(site.getusersitepackages(), binding)
    folder.mkdir(parents=True)
    for module in ("__init__", *qt.MODULES):
        (folder / f"{module}.py").write_text("raise SystemExit('of another program')")
`;
/**
 * Both are set by `prepare`, as the folder is known only there, so they may be read inside the
 * tests but not while the module loads.
 */
let keys = '';
let said = '';
const prepare = ({ application }: Desktop) => {
  const folder = application.folder('userData');
  keys = join(folder, 'keys.log');
  said = join(folder, 'said.log');
  writeFileSync(join(folder, 'json.py'), 'raise SystemExit("of another program")');
  writeFileSync(join(folder, 'qtlogging.ini'), '[Rules]\n*.debug=true');
  // Has to be set before the script below runs, as that asks Python for the user's package folder.
  // The other variables come after it: with PYTHONHOME on a folder that has no standard library,
  // this Python would not start either.
  process.env.PYTHONUSERBASE = folder;
  execFileSync(WINDOW_HOST.command[0], ['-c', INSTALL], { cwd: HOST_FOLDER });
  Object.assign(process.env, {
    SAID: said,
    PYTHONHOME: folder,
    PYTHONPATH: folder,
    QT_LOGGING_CONF: join(folder, 'qtlogging.ini'),
    QT_LOGGING_RULES: '*.debug=true',
    QTWEBENGINE_REMOTE_DEBUGGING: '0',
    QTWEBENGINE_DISABLE_SANDBOX: '1',
    SSLKEYLOGFILE: keys,
  });
};
/**
 * The second `sh` fills `$0`, so `"$@"` is just the host's command. By `exec` the host takes the
 * shell's place and keeps its process id.
 */
const listened = ['sh', '-c', 'exec "$@" 2>"$SAID"', 'sh', ...WINDOW_HOST.command] as const;
const { desktop, bridgeScript } = realDesktop(prepare, undefined, undefined, listened);

test('what was set for another program weakens no page', async () => {
  const server = createServer(certificateOf(), (_, response) =>
    response.end('<title>page</title>'),
  );
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  const session = desktop.sessions.fromPartition('secret');
  session.setCertificateJudge(() => true);
  const { page } = desktop.windows.create({ width: 300, height: 200, page: { session } });
  await page.load(`https://127.0.0.1:${await portOf(server)}/`);
  expect(page.title()).toBe('page');

  // The page has come over TLS by now, so an engine that heeds SSLKEYLOGFILE would have written
  // its keys.
  expect(existsSync(keys)).toBe(false);
  // Some that the engine begins with are gone by now.
  const engine = processesBelow(process.pid, 'QtWebEngineProcess').flatMap(({ pid }) =>
    safely(() => [readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0')], []),
  );
  // With no process found, the loop would pass without having checked anything.
  expect(engine.length).toBeGreaterThan(0);
  for (const variables of engine) {
    const names = variables.map(variable => variable.split('=')[0]);
    // Shows that real variables were read, for an empty list would hold no weakening name either.
    expect(names).toContain('DISPLAY');
    expect(WEAKENING.filter(name => names.includes(name))).toEqual([]);
  }
});

test('a PIN that a page sends is written down nowhere', async () => {
  desktop.channels.handle('unlock', (_, pin) => pin);
  const { page } = desktop.windows.create({ width: 300, height: 200, page: { bridgeScript } });
  await page.load('about:blank');
  await page.run("door.request('unlock', '481516').then(pin => { document.title = pin; })");
  // Once the title shows it, the PIN has gone from the page to the handler and back.
  await expect.poll(() => page.title()).toBe('481516');
  expect(readFileSync(said, 'utf8')).not.toContain('481516');
});

test('no process that breaks down leaves an image of what it knew', async () => {
  await desktop.windows.create({ width: 300, height: 200 }).page.load('about:blank');
  const below = processesBelow(process.pid, 'QtWebEngineProcess');
  expect(below.length).toBeGreaterThan(0);
  const hosts = processesBelow(process.pid, 'window-host/main.py');
  for (const pid of [process.pid, ...[...hosts, ...below].map(one => one.pid)]) {
    // The two zeros are the soft and the hard limit, so that a process without privileges cannot
    // raise it again.
    expect(readFileSync(`/proc/${pid}/limits`, 'utf8')).toMatch(/core file size +0 +0 /);
    // The kernel writes this mask in hexadecimal: `00000033` becomes 33 here, one with letters
    // becomes NaN, and only a mask without any bit passes. It matters beside the limit, which does
    // not hold for images piped to a program.
    expect(Number(readFileSync(`/proc/${pid}/coredump_filter`, 'utf8'))).toBe(0);
  }
});
