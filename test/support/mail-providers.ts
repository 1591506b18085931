/*
 * Starts the development mail providers with a people book for one test and hands out the settings
 * and transport with which the program's mail code reaches them; they close when the test is
 * finished. A played browser makes the person's choice on the pages that open.
 */
import { onTestFinished } from 'vitest';
import { openMailProviders } from '../../development/mail-providers/mail-providers.ts';
import { openPeopleBook } from '../../development/sign-in-directories/people-book.ts';
import { nodeAccountHttpTransport } from '../../src/main/local/account/service/node-account-http-transport.ts';
import {
  type MailSettingsOverrides,
  resolveMailSettings,
} from '../../src/main/local/mail/mail-provider-settings.ts';
import { browse } from './browse.ts';

/** The played providers of mailboxes, and how the program reaches them. */
export async function mailProvidersForTest(more: MailSettingsOverrides = {}) {
  const providers = await openMailProviders({ people: await openPeopleBook() });
  onTestFinished(providers.close);
  // `more` comes last, so a test's setting replaces a provider's; the allowed origins are taken
  // from the resolved result.
  const settings = resolveMailSettings(
    { ...providers.settings, ...more },
    { allowLoopbackHttp: true },
  );
  const { allowedOrigins } = settings;
  return { providers, settings, transport: nodeAccountHttpTransport({ allowedOrigins }) };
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
    async openExternal(address: string) {
      opened.push(address);
      const { location } = await browse(address, { form: choice });
      // A redirect is followed once, without the form.
      if (location !== undefined) await browse(location);
    },
  };
}
