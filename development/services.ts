import { join } from 'node:path';
import { VIMRA_ACCOUNT_DIRECTORY } from '../src/main/local/account/account-build.ts';
import type { AccountSection } from '../src/main/local/configuration/development-config.ts';
import { openAccountService } from './account-service/account-service.ts';
import { openProviders } from './providers/providers.ts';
import { MICROSOFT_DOOR, VIMRA_DOOR } from './sign-in-directories/directory-doors.ts';
import { openPeopleBook } from './sign-in-directories/people-book.ts';
import { openSignInDirectory } from './sign-in-directories/sign-in-directory.ts';
import { openPlayedWeb } from './web/played-web.ts';

export { takeLockFile } from '../src/shared/lock-file.ts';

export interface DevelopmentServicesOptions {
  /** Of the account service: a workspace stays bound to its address. */
  readonly port?: number | undefined;
  /** Where people and accounts are kept; without it they are forgotten with the run. */
  readonly folder?: string | undefined;
}

export type DevelopmentServices = Awaited<ReturnType<typeof openDevelopmentServices>>;

/** All that the program speaks with outside, played on this computer. */
export async function openDevelopmentServices({ port, folder }: DevelopmentServicesOptions = {}) {
  const fileNamed = (name: string) => (folder === undefined ? undefined : join(folder, name));
  const people = await openPeopleBook(fileNamed('people.json'));
  let now = Date.now;
  const opening = { people, now: () => now() };
  const vimra = await openSignInDirectory({ door: VIMRA_DOOR, ...opening });
  const microsoft = await openSignInDirectory({ door: MICROSOFT_DOOR, ...opening });
  const providers = await openProviders({ people, file: fileNamed('grants.json') });
  const web = await openPlayedWeb();
  const directories = { directory: vimra.publicKey, microsoft: microsoft.publicKey };
  const others = [vimra, microsoft, providers, web];
  const closeOthers = () => Promise.all(others.map(({ close }) => close()));
  const service = await openAccountService({
    directories,
    port,
    file: fileNamed('accounts.json'),
  }).catch(async error => {
    await closeOthers();
    throw error;
  });
  now = service.now;

  return Object.freeze({
    /** Where a development run finds the service and the maker's directory. */
    account: {
      serviceOrigin: service.origin,
      authorityHost: new URL(vimra.origin).host,
      authority: `${vimra.origin}/${VIMRA_ACCOUNT_DIRECTORY.tenantId}`,
    } satisfies AccountSection,
    microsoftOrigin: microsoft.origin,
    /** Where mailboxes and drives are connected. */
    providers,
    web,
    async close() {
      await Promise.all([service.close(), closeOthers()]);
    },
  });
}
