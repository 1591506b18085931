/*
 * Opens played mail and drive providers for one test and resolves the program's settings against
 * them. Both entry points take the same path: open the providers, lay the caller's overrides over
 * the settings they offer, then make a transport from the origins that the resolved settings
 * allow. `browserChoosing` plays the person's side of a sign-in, sending the chosen form and going
 * where the answer leads.
 */
import { onTestFinished } from 'vitest';
import { openProviders } from '../../development/providers/providers.ts';
import { openPeopleBook } from '../../development/sign-in-directories/people-book.ts';
import {
  type FilesSettingsOverrides,
  resolveFilesSettings,
} from '../../src/main/local/cloud-files/files-provider-settings.ts';
import {
  type MailSettingsOverrides,
  resolveMailSettings,
} from '../../src/main/local/mail/mail-provider-settings.ts';
import { browse } from './browse.ts';
import { transportTo } from './transport-to.ts';

const DEVELOPMENT = { allowLoopbackHttp: true };

/** The played providers of mailboxes, and how the program reaches them. */
export async function mailProvidersForTest(more: MailSettingsOverrides = {}) {
  const providers = await openedProviders();
  // `more` is spread last, so an override wins over the providers' own value, and the transport
  // below follows the resolved result.
  const settings = resolveMailSettings({ ...providers.settings.mail, ...more }, DEVELOPMENT);
  return { providers, settings, transport: transportTo(settings.allowedOrigins) };
}

/** The same of drives. */
export async function driveProvidersForTest(more: FilesSettingsOverrides = {}) {
  const providers = await openedProviders();
  const settings = resolveFilesSettings({ ...providers.settings.files, ...more }, DEVELOPMENT);
  return { providers, settings, transport: transportTo(settings.allowedOrigins) };
}

/**
 * Closing is registered with the running test, so this has to be called from inside one.
 */
async function openedProviders() {
  const providers = await openProviders({ people: await openPeopleBook() });
  onTestFinished(providers.close);
  return providers;
}

export const NOA = {
  microsoft: { way: 'microsoft-work', name: 'Noa Levi', email: 'noa@example.org' },
  google: { way: 'google', name: 'Noa Levi', email: 'noa@example.org' },
};

/** The person's browser: whoever sits there chooses this on each page that opens. */
export function browserChoosing(choice: Readonly<Record<string, string>>) {
  const opened: string[] = [];
  return {
    opened,
    // The address is noted before it is fetched, so it stays in `opened` even if the fetch fails.
    // A returned location is followed once, without the form.
    async openExternal(address: string) {
      opened.push(address);
      const { location } = await browse(address, { form: choice });
      if (location !== undefined) await browse(location);
    },
  };
}
