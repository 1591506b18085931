/*
 * Checks what the workspace's page learns and may do about camera, microphone and screen on three
 * platforms. The page's calls go through the registered handlers to the media access, which asks
 * the test host and, on macOS, first looks at what the bundle declares. Each test sets the host's
 * replies before its requests and then reads which settings page was opened.
 */
import { expect, it, vi } from 'vitest';
import { createMediaAccess } from '../../../../src/main/devices/media/media-access.ts';
import { registerMediaPermissionsIpc } from '../../../../src/main/devices/media/media-permissions.ts';
import { bundleProperties } from '../../../../src/main/utils/bundle-properties.ts';
import { HostError } from '../../../../src/platform/host.ts';
import { pageGround } from '../../../support/page-ground.ts';

async function rig(platform: NodeJS.Platform, declared = '') {
  const made = await pageGround({ platform });
  // Stands in for the bundle's property list with a single key element, so a test chooses which
  // usage description the program appears to declare.
  const bundle = bundleProperties(() => Buffer.from(`<key>${declared}</key>`));
  registerMediaPermissionsIpc(made.ground, createMediaAccess(made.ground.desktop, bundle));
  made.host.reply('outside.open', () => true);
  return made;
}

it.each([
  ['win32', true],
  ['linux', false],
] as const)('on %s the program may have what nobody refuses', async (platform, sound) => {
  const { page, host } = await rig(platform);
  // A host that does not support the question counts as nobody refusing, so the camera is granted.
  // A plain error is treated differently in the macOS test below, where the status becomes
  // unknown.
  host.reply('device.access', () => Promise.reject(new HostError('unsupported')));
  expect(await page.request('media:get-access-status', 'camera')).toBe('granted');
  expect(await page.request('media:get-access-status', 'speaker')).toBe('unknown');
  expect(await page.request('media:request-access', 'microphone')).toBe(true);
  // The screen is not something that can be requested this way: the answer is false although the
  // microphone gets true under the same host.
  expect(await page.request('media:request-access', 'screen')).toBe(false);
  expect(await page.request('media:supports-system-audio')).toBe(sound);
  await page.request('media:open-privacy-settings', 'screen');
  expect(host.asked('outside.open')).toEqual([]);
});

it('on Windows what the person refused in its settings is no more than that', async () => {
  const { page, host } = await rig('win32');
  // Windows is asked for the state of each device by itself, so a refused camera takes nothing
  // from the microphone.
  host.reply('device.access', ({ kind }) => (kind === 'camera' ? 'denied' : 'granted'));
  expect(await page.request('media:request-access', 'microphone')).toBe(true);
  expect(await page.request('media:request-access', 'camera')).toBe(false);
  expect(await page.request('media:get-access-status', 'camera')).toBe('denied');
  await page.request('media:open-privacy-settings', 'camera');
  expect(host.asked('outside.open')).toEqual([{ url: 'ms-settings:privacy-webcam' }]);
});

it('on macOS the system is asked, but never for what the bundle does not explain', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { page, host } = await rig('darwin', 'NSCameraUsageDescription');
  // The system would refuse the microphone too, so the false below proves little alone; the
  // warning and the empty list of `device.ask` show that the system was not asked.
  host.reply('device.ask', ({ kind }) => kind === 'camera');
  host.reply('device.access', ({ kind }) =>
    kind === 'camera' ? Promise.reject(new Error('a fault')) : 'denied',
  );
  expect(await page.request('media:request-access', 'microphone')).toBe(false);
  expect(warn.mock.calls).toEqual([
    [
      '[media-permissions] NSMicrophoneUsageDescription missing from Info.plist — not prompting for microphone',
    ],
  ]);
  expect(host.asked('device.ask')).toEqual([]);
  expect(await page.request('media:request-access', 'camera')).toBe(true);
  // The screen's status is read without a usage description in the bundle; the declared camera
  // comes out unknown because its lookup fails.
  expect(await page.request('media:get-access-status', 'screen')).toBe('denied');
  expect(await page.request('media:get-access-status', 'camera')).toBe('unknown');
  await page.request('media:open-privacy-settings', 'screen');
  expect(host.asked('outside.open')).toEqual([
    {
      url: 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture',
    },
  ]);
  // The spy sits on the global console, so the real function has to be put back.
  warn.mockRestore();
});
