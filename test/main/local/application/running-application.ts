/*
 * Builds whole local applications for tests, with a real front and child processes, but with an
 * in-memory key store and page session and an account service made for tests. `installation` owns
 * what outlasts a run, such as the folder, the keys and the service, so a second run finds what
 * the first one left. `make` builds a run without starting it, and `start` builds one and waits
 * for its start. Each run has its own front, log and list of events, while the page session is
 * shared by the whole module.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished } from 'vitest';
import type { ApplicationOptions } from '../../../../src/main/local/application/application-options.ts';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import { createLocalApplication } from '../../../../src/main/local/application/local-application.ts';
import type { RemovalHooks } from '../../../../src/main/local/application/removal/removal-ports.ts';
import { viewFor } from '../../../../src/main/local/cards/local-window-view.ts';
import { createLocalFront } from '../../../../src/main/local/front/local-front.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../../../src/main/local/front/prepare-local-shell.ts';
import { childProcessLauncher } from '../../../../src/main/local/programs/child-process-launcher.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { accountClientAt, type Sitting } from '../../../support/account-client.ts';
import { accountServiceForTest, GRACE } from '../../../support/account-service.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { memorySession } from '../../../support/memory-session.ts';
import { SHIPPED_LAYOUT } from '../../../support/shipped.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { applicationOptions } from './application-options.ts';

/** A process trusts one page session in its whole life. */
const { session, jar, installed } = memorySession();

/**
 * Derived from `start`, so the type follows whatever `make` returns and needs no upkeep of its
 * own.
 */
export type Run = Awaited<ReturnType<Awaited<ReturnType<typeof installation>>['start']>>;

/** One computer on which the application runs again and again with its true local programs. */
export async function installation(service?: Awaited<ReturnType<typeof accountServiceForTest>>) {
  const home = await temporaryFolder();
  const userData = join(home, 'Kelvora', 'vimra-local');
  const keyStore = memoryKeyStore();
  const rig = service ?? (await accountServiceForTest());
  const { origin: serviceOrigin } = rig.service;
  // One object goes to the account client of every run, so the runs share the same person at the
  // computer.
  const sitting: Sitting = { person: GRACE };

  // `changes` is spread last and wins over everything set here. It replaces whole values: a test
  // that passes `hooks` or `factories` has to bring every entry it still needs from them.
  async function make(changes: Partial<ApplicationOptions> = {}) {
    const front = createLocalFront({ routes: LOCAL_DEFAULT_ROUTES });
    // The front listens before the application is created, because it is handed over as already
    // prepared and `asPage` needs its port.
    await front.listen();
    const log: string[] = [];
    const events: string[] = [];
    const removal: RemovalHooks = {
      places: { platform: 'linux', appData: home, home },
      appName: 'Kelvora Local',
      // Records the handover and returns true in one step, since the length that `push` returns is
      // at least 1.
      startFinishingMode: handover => events.push(`stage 2 ${handover}`) > 0,
      quit: () => void events.push('quit'),
    };
    // Taken once so that `config` can be spread on its own below; setting only `account` there
    // would lose the rest of the configuration.
    const plain = applicationOptions();
    const application = createLocalApplication({
      ...plain,
      config: { ...plain.config, account: { serviceOrigin } },
      profile: { userData },
      prepared: { front },
      localSession: session,
      keyStore,
      baseLauncher: childProcessLauncher(),
      // A dynamic import takes a URL, and an absolute Windows path such as "C:\engine.js" would be
      // read as one with the scheme "c:". Turning the path into a file URL works on every
      // platform.
      loadEngine: file => import(pathToFileURL(file).href),
      parentEnvironment: process.env,
      hooks: { removal },
      quit: () => void events.push('person quits'),
      restart: () => void events.push('restart'),
      log: line => log.push(line),
      factories: {
        createAccountClient: options => accountClientAt(rig, sitting, options),
        // The windows' own files are built elsewhere and load nothing here.
        exists: path => path.includes(SHIPPED_LAYOUT.windowsDirectory) || existsSync(path),
      },
      ...changes,
    });
    // Registered before anything starts, so a run whose start fails is shut down too. Vitest
    // accepts this call only while a test is running, so `make` cannot be used while tests are
    // still being collected.
    onTestFinished(() => application.shutdown());

    const screen = () => viewFor(application.current())?.screen ?? null;
    return {
      application,
      log,
      events,
      front,
      jar,
      screen,
      /** How the workspace's own page connects to the front. */
      asPage() {
        const url = `${LOCAL_ORIGIN}/desktop`;
        const facts = { url, method: 'GET', type: 'main-frame' } as const;
        // Joins the cookies of the shared session into one header value, such as "a=1; b=2".
        const cookie = [...jar.values()].map(({ name, value }) => `${name}=${value}`).join('; ');
        // Connects to the loopback address while the TLS name and the host header carry
        // `LOCAL_HOST`, so that name need not be resolved. `host` and `cookie` come after the
        // session's own header rule and win over equal names from it. Without a shared agent, no
        // connection is reused between calls.
        return {
          host: '127.0.0.1',
          port: front.port ?? 0,
          servername: LOCAL_HOST,
          rejectUnauthorized: false,
          agent: false,
          origin: LOCAL_ORIGIN,
          headers: { ...installed.headerRule?.(facts), host: LOCAL_HOST, cookie },
        };
      },
      /** Waits until the windows would show this card; null is the open workspace. */
      shows: (expected: ReturnType<typeof screen>) =>
        expect.poll(() => [screen(), application.current().unavailable]).toEqual([expected, null]),
      state: (): ApplicationState => application.current(),
    };
  }
  async function start(changes?: Partial<ApplicationOptions>) {
    const run = await make(changes);
    await run.application.start();
    return run;
  }
  return { home, userData, keyStore, rig, sitting, make, start };
}
