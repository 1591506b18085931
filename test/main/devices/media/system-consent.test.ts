/*
 * Checks how a page's permission request on macOS is settled by what the system lets the program
 * have. `lets` sends a request through the consent, which consults the media access; a refusal
 * also brings a message whose button can open the system's settings. The consent's answer does not
 * wait for that message, which is why the tests poll for what follows.
 */
import { expect, it } from 'vitest';
import { createMediaAccess } from '../../../../src/main/devices/media/media-access.ts';
import { createSystemConsent } from '../../../../src/main/devices/media/system-consent.ts';
import type { PermissionRequest } from '../../../../src/platform/sessions.ts';
import { OWN } from '../../../support/page-desktop.ts';
import { pageGround } from '../../../support/page-ground.ts';

type Asked = Pick<PermissionRequest, 'permission' | 'mediaTypes'>;
const CALL: Asked = { permission: 'media', mediaTypes: ['audio', 'video'] };
const SCREEN: Asked = { permission: 'display-capture', mediaTypes: [] };

async function rig() {
  const { ground, main, host } = await pageGround({ platform: 'darwin' });
  const view = ground.desktop.views.create({ session: ground.pageSession, ...OWN });
  main.addView(view);
  // The bundle declares everything here, so a refusal comes from the system's replies alone.
  const access = createMediaAccess(ground.desktop, { declares: () => true });
  const consent = createSystemConsent({ desktop: ground.desktop, access });
  const { page } = view;
  const lets = (asked: Asked) =>
    consent({ ...asked, page, requestingUrl: 'https://meeting.example' });
  return { host, page, lets };
}

it('a page has what macOS lets the program have, and the person hears once of the rest', async () => {
  const { host, page, lets } = await rig();
  host.reply('outside.open', () => true);
  host.reply('device.ask', ({ kind }) => kind === 'microphone');
  host.reply('device.access', () => 'granted');
  host.reply('dialog.message', () => ({ button: 0, checked: false }));
  expect([await lets({ ...CALL, mediaTypes: ['audio'] }), await lets(SCREEN)]).toEqual([
    true,
    true,
  ]);
  expect(host.asked('dialog.message')).toEqual([]);

  // The call wants sound and picture together. The microphone is allowed and the camera is not, so
  // the whole request fails. Two refusals in a row give one message.
  expect([await lets(CALL), await lets(CALL)]).toEqual([false, false]);
  await expect.poll(() => host.asked('outside.open')).toHaveLength(1);
  expect(host.asked('outside.open')[0]?.url).toMatch(/Privacy_Camera$/);
  expect(host.asked('dialog.message')).toMatchObject([
    { message: expect.stringContaining('use the camera') },
  ]);

  // After the page has loaded anew, a refusal is told to the person again: the count of messages
  // goes from one to two.
  await page.load('https://meeting.example/again');
  host.reply('device.access', () => 'denied');
  // Button 1 declines the offer, so the settings stay at the one opening that button 0 caused
  // earlier.
  host.reply('dialog.message', () => ({ button: 1, checked: false }));
  expect(await lets(SCREEN)).toBe(false);
  await expect.poll(() => host.asked('dialog.message')).toHaveLength(2);
  expect(host.asked('outside.open')).toHaveLength(1);
});
