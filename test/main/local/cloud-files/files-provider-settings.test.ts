/*
 * Checks how resolveFilesSettings turns overrides and a context into the settings of both drives
 * and one list of allowed origins. Without overrides OneDrive is offered and Google Drive is not,
 * because that one also needs its desktop client secret. A bad override throws an error that
 * carries the name of the setting.
 */
import { expect, test } from 'vitest';
import { resolveFilesSettings } from '../../../../src/main/local/cloud-files/files-provider-settings.ts';

/**
 * Plain HTTP on loopback passes with the development context; the first refused row below gives
 * this same address without it.
 */
const PLAYED = 'http://127.0.0.1:4000';
const development = { allowLoopbackHttp: true };

test('drives are connected at their providers, and Google Drive only with its second value', () => {
  const { microsoft, google, allowedOrigins } = resolveFilesSettings();
  expect(microsoft.offered).toBe(true);
  expect(google.offered).toBe(false);
  expect(google.aboutUrl).toBe(
    'https://www.googleapis.com/drive/v3/about?fields=user(permissionId%2CemailAddress%2CdisplayName)',
  );
  expect(allowedOrigins).toEqual([
    'https://login.microsoftonline.com',
    'https://graph.microsoft.com',
    'https://accounts.google.com',
    'https://oauth2.googleapis.com',
    'https://www.googleapis.com',
  ]);
});

test('a development run may play Google, whose second value no listing shows', () => {
  const given = { googleDriveApiOrigin: PLAYED, googleDriveDesktopClientSecret: 'second-value' };
  const { google } = resolveFilesSettings(given, development);
  expect(google).toMatchObject({ offered: true, desktopClientSecret: 'second-value' });
  // The secret can be read by its name, yet JSON leaves it out, so settings written out as JSON do
  // not carry it.
  expect(JSON.stringify(google)).not.toContain('second-value');
  expect(google.origins).toContain(PLAYED);
});

// The second row has two faults and must name googleDriveApiOrigin, so that one is found before
// onedriveOffered. The third shows that the clients of Drive and mail may not share an id.
test.each([
  ['googleDriveApiOrigin', { googleDriveApiOrigin: PLAYED }, {}],
  [
    'googleDriveApiOrigin',
    { onedriveOffered: 'no', googleDriveApiOrigin: 'https://drive.example' },
    development,
  ],
  ['googleDriveClientId', { googleDriveClientId: 'one', googleMailClientId: 'one' }, development],
  ['onedriveOffered', { onedriveOffered: 'no' }, development],
  ['googleIssuer', { googleIssuer: PLAYED, onedriveOffered: true }, development],
  ['timing.activityPollMs', {}, { timing: { activityPollMs: 100 } }],
])('%s out of form is refused by name', (setting, overrides, context) => {
  expect(() => resolveFilesSettings(overrides, context)).toThrow(
    expect.objectContaining({ code: 'LOCAL_FILES_SETTING_INVALID', setting }),
  );
});
