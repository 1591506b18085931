import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { viewFor } from '../../src/main/local/cards/local-window-view.ts';
import { packagedConfig } from '../../src/main/local/configuration/packaged-config.ts';
import { prepareLocalShellBeforeReady } from '../../src/main/local/front/prepare-local-shell.ts';
import { endingPorts } from '../../src/main/local/quit/local-ending-mark.ts';
import { createQuitRoad } from '../../src/main/local/quit/quit-road.ts';
import { composeProgram } from '../../src/main/local/start-up/compose-program.ts';
import type { ProgramPorts } from '../../src/main/local/start-up/program-ground.ts';
import type { Application } from '../../src/platform/application.ts';
import { createDesktop, type Desktop } from '../../src/platform/desktop.ts';
import { createNetwork, type NetworkPorts } from '../../src/platform/network/network.ts';
import { createWindowHost, windowHostPrograms } from '../../src/platform/window-host.ts';
import { PRIVATE_SCHEMES } from '../../src/shared/contracts/private-schemes.ts';
import { accountClientAt } from '../support/account-client.ts';
import { accountServiceForTest, GRACE } from '../support/account-service.ts';
import { firstRun } from '../support/first-run.ts';
import { memoryKeyStore } from '../support/memory-key-store.ts';

interface OpenedProgramOptions extends Pick<ProgramPorts, 'admitsPeer' | 'radioTrust'> {
  /** Where the built program lies. */
  readonly build: string;
  /** For its profile. */
  readonly folder: string;
  /** Where the names of the internet lead. */
  readonly ways: Pick<NetworkPorts, 'resolve' | 'connectTo'>;
  /** Hears with which code the program wants to end; it ends with this process when absent. */
  readonly endProcess?: (code: number) => void;
  /** Nothing starts anew when absent: a bench that lost its windows would run again without an end. */
  readonly relaunch?: Application['relaunch'];
  /** Before the engine starts. */
  readonly prepare?: (desktop: Desktop) => void;
  /** Ends the account service with whoever asked; a test when absent. */
  readonly whenOver?: (end: () => Promise<void>) => void;
}

/**
 * The whole program but for the account service, with true windows on the display of the
 * environment; a person has opened its workspace for the first time.
 */
export async function openProgram({
  build,
  folder,
  ways,
  prepare,
  whenOver,
  endProcess,
  relaunch = () => {},
  ...ports
}: OpenedProgramOptions) {
  const host = createWindowHost(windowHostPrograms(join(build, 'window-host')));
  const made = createDesktop({
    host,
    ...(endProcess && { endProcess }),
    facts: {
      name: 'Test',
      version: '1.0.0',
      packaged: false,
      resources: build,
      schemes: PRIVATE_SCHEMES,
    },
    keyStore: memoryKeyStore(),
    network: createNetwork({ host, ...ways }),
  });
  const app = { ...made.application, relaunch };
  const desktop = { ...made, application: app };
  for (const name of ['userData', 'sessionData'] as const) app.setFolder(name, folder);
  app.on('all-windows-closed', () => {});
  await app.requestLock();
  prepare?.(desktop);
  const preparing = prepareLocalShellBeforeReady({ app });
  app.holdReady(preparing);

  const profile = { userData: folder, logs: join(folder, 'logs') };
  const log = () => {};
  const service = await accountServiceForTest({}, whenOver);
  const { layout } = packagedConfig({
    resourcesPath: build,
    accountServiceOrigin: service.service.origin,
  });
  const config = {
    development: true,
    layout,
    profile,
    account: { serviceOrigin: service.service.origin },
    allowLoopbackHttp: true,
    language: 'en',
  } as const;
  const program = await composeProgram({
    ...ports,
    desktop,
    config,
    profile,
    prepared: await preparing,
    preparedError: null,
    startedAtMs: Date.now(),
    programFile: '',
    quitRoad: createQuitRoad(desktop, {
      ...{ folder, ending: endingPorts(folder), log },
      // No signal: each process of the tests is ended by one, once the profile is gone.
      process: { on: (event, hear) => event === 'exit' && process.on(event, hear) },
    }),
    createAccountClient: options => accountClientAt(service, { person: GRACE }, options),
    log,
  });
  if (program === null) throw new Error('Nobody closed the program.');
  await program.start();
  await firstRun({
    application: program,
    shows: screen => until(() => (viewFor(program.current())?.screen ?? null) === screen),
  });
  return {
    program,
    desktop,
    /** Its page, once it stands. */
    async workspace() {
      const find = () => desktop.pages.all().find(({ url }) => url().endsWith('/desktop'));
      const page = await until(find);
      await until(() => !page.isLoading());
      return page;
    },
    endHost: host.end,
  };
}

/** Waits until there is what is asked for. */
export async function until<T>(ask: () => T): Promise<NonNullable<T>> {
  for (;;) {
    const answer = ask();
    if (answer) return answer;
    await wait(100);
  }
}
