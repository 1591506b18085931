/*
 * Resolves the mail settings from two inputs, overrides of single values and the context of the
 * run, and compares the outcome with fixed expectations. With neither input the result is what the
 * build holds. In a context that allows plain http on the loopback address, overrides move a
 * provider to a local server, and the tokens' address and the list of allowed origins move with
 * it. A table of bad values then shows that resolving throws an error carrying the setting's name.
 */
import { expect, test } from 'vitest';
import type { SettingsContext } from '../../../../src/main/local/connections/providers/provider-settings.ts';
import {
  DEFAULT_MAIL_TIMING,
  type MailSettingsOverrides,
  resolveMailSettings,
} from '../../../../src/main/local/mail/mail-provider-settings.ts';

const PLAYED = 'http://127.0.0.1:4711';
const development = { allowLoopbackHttp: true };

test('the build alone settles where mailboxes are connected', () => {
  // The two providers are taken out first, so the comparison covers what is left as a whole: a
  // further top-level setting with a value would fail it.
  const { microsoft, google, ...settings } = resolveMailSettings();
  expect(settings).toEqual({
    contactsOffered: false,
    timing: DEFAULT_MAIL_TIMING,
    allowedOrigins: [
      'https://login.microsoftonline.com',
      'https://graph.microsoft.com',
      'https://accounts.google.com',
      'https://oauth2.googleapis.com',
    ],
  });
  expect(microsoft).toMatchObject({
    offered: true,
    exchangeUrl: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
    profileUrl: 'https://graph.microsoft.com/v1.0/me?$select=id,displayName,mail,userPrincipalName',
    returnAddressHost: '127.0.0.1',
  });
  // Its client's second value comes with the installed program only.
  expect(google.offered).toBe(false);
  // Freezing is shallow, so the nested origins need a check of their own.
  expect(Object.isFrozen(google) && Object.isFrozen(google.origins)).toBe(true);
});

test('a development run may play the providers', () => {
  const { google, allowedOrigins } = resolveMailSettings(
    { googleOAuthOrigin: PLAYED, googleDesktopClientSecret: 'a-value' },
    development,
  );
  expect(google).toMatchObject({ offered: true, tokenUrl: `${PLAYED}/token` });
  expect(allowedOrigins).toContain(PLAYED);
  // An own client id makes Google offered even though no second value is given with it.
  const own = { googleClientId: 'own-client' };
  expect(resolveMailSettings(own, development).google.offered).toBe(true);
  expect(resolveMailSettings({ microsoftClientId: '' }, development).microsoft.offered).toBe(false);
});

// The context matters as much as the value: an http origin on the loopback address passes in
// development, as the test above shows, but not with an empty context. In the last row each wait
// stands for itself, yet a base of 5000 above a cap of 4000 is refused, under the name of the
// whole group.
test.each<[string, MailSettingsOverrides | Record<string, unknown>, SettingsContext]>([
  [
    'microsoftLoginOrigin',
    { microsoftLoginOrigin: 'https://login.microsoftonline.com' },
    development,
  ],
  ['microsoftLoginOrigin', { microsoftLoginOrigin: `${PLAYED}/` }, development],
  ['googleIssuer', { googleIssuer: 'http://localhost:4711' }, development],
  ['microsoftGraphOrigin', { microsoftGraphOrigin: PLAYED }, {}],
  ['googleClientId', { googleClientId: 'a client' }, development],
  ['googleClientId', { googleClientId: 'client' }, {}],
  ['contactsOffered', { contactsOffered: 'yes' }, development],
  ['returnAddressHost', { returnAddressHost: '::1' }, development],
  ['colour', { colour: 'blue' }, development],
  ['timing.requestTimeoutMs', {}, { timing: { requestTimeoutMs: 20_001 } }],
  ['timing.patience', {}, { timing: { patience: 1 } }],
  ['timing', {}, { timing: { backoffBaseMs: 5000, backoffCapMs: 4000 } }],
])('%s out of form is refused by name', (setting, overrides, context) => {
  expect(() => resolveMailSettings(overrides, context)).toThrow(
    expect.objectContaining({ code: 'LOCAL_MAIL_SETTING_INVALID', setting }),
  );
});

test('in any run the browser may come back to either name of this computer', () => {
  // No context is given here, so unlike the client ids and origins this override does not depend
  // on a development run.
  const { microsoft } = resolveMailSettings({ returnAddressHost: 'localhost' });
  expect(microsoft.returnAddressHost).toBe('localhost');
});
