/*
 * Builds account clients for tests around a running development service. `accountClientAt` takes
 * the program's own ports and replaces the browser with one that gets its tokens from the rig at
 * once. `accountComputer` keeps a folder and a key store, and each `run` makes a new client over
 * them, so a test can end one run and look at what the next one finds.
 */
import type { Person } from '../../development/sign-in-tokens.ts';
import type {
  LocalVimraAccountClient,
  VimraAccountClientOptions,
} from '../../src/main/local/account/account-client.ts';
import { resolveAccountSettings } from '../../src/main/local/account/account-settings.ts';
import { idTokenTimes } from '../../src/main/local/account/browser/id-token.ts';
import type { AccountClientPorts } from '../../src/main/local/account/client/client-core.ts';
import { accountClientPorts } from '../../src/main/local/account/client/create-account-client.ts';
import { vimraAccountClient } from '../../src/main/local/account/client/vimra-account-client.ts';
import { ADA, type accountServiceForTest } from './account-service.ts';
import { memoryKeyStore } from './memory-key-store.ts';
import { temporaryFolder } from './temporary-folder.ts';
import { transportTo } from './transport-to.ts';

type Rig = Awaited<ReturnType<typeof accountServiceForTest>>;

/** Who sits at the computer, and signs in at once whenever the browser opens. */
export interface Sitting {
  /**
   * Read anew at each sign-in, so a test may put another person here between two of them.
   */
  person: Person;
}

/** The true client of the development account service; only the browser is played. */
export function accountClientAt(
  rig: Rig,
  sitting: Sitting,
  options: VimraAccountClientOptions,
  changed: (ports: AccountClientPorts) => AccountClientPorts = ports => ports,
): LocalVimraAccountClient {
  const browser: AccountClientPorts['browser'] = {
    directory: async ({ deviceThumbprint: thumbprint }) => ({
      ok: true,
      ...rig.signIn(sitting.person, { thumbprint }),
    }),
    async microsoft({ nonce }) {
      const idToken = rig.microsoftSignIn(sitting.person, nonce);
      const times = idTokenTimes(idToken);
      // A token whose times cannot be read becomes a refused sign-in, not an exception.
      return times ? { ok: true, idToken, ...times } : { ok: false, code: 'sign-in-not-confirmed' };
    },
  };
  // The service has no word for the system on which tests run.
  const ports = accountClientPorts({ ...options, registerAs: 'windows' });
  // `changed` comes last and sees the played browser too, so a test can wrap or replace any port.
  return vimraAccountClient(changed({ ...ports, browser }));
}

/** A computer whose key and sign-in outlive the runs of its program. */
export async function accountComputer(rig: Rig, person = ADA) {
  // Made once, outside `run`. Were they made inside it, every run would begin as a new computer.
  const directory = await temporaryFolder();
  const keyStore = memoryKeyStore();
  const { origin: serviceOrigin } = rig.service;
  const settings = resolveAccountSettings({ serviceOrigin }, { allowLoopbackHttp: true });
  const computer = {
    person,
    directory,
    online: true,
    log: [] as string[],
    run: (changed?: (ports: AccountClientPorts) => AccountClientPorts) => {
      const options: VimraAccountClientOptions = {
        settings,
        directory,
        keyStore,
        transportTo,
        installationId: '5f0c1a7e-3b2d-4c8f-9a61-7d4e2b0c8f13',
        // Opens nothing, since sign-in goes through the `browser` port.
        openExternal: async () => {},
        appVersion: '0.1.0',
        platform: process.platform,
        network: { isOnline: () => computer.online },
        power: { onSuspend: () => () => {}, onResume: () => () => {} },
        // Keeps the values without their names: `{ a: 'x', b: 1 }` becomes `x 1`. All runs of a
        // computer add to the same list.
        log: event => computer.log.push(Object.values(event).join(' ')),
        onDoorSignedIn: () => {},
      };
      return accountClientAt(rig, computer, options, changed);
    },
  };
  return computer;
}
