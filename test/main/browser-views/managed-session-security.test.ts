import { expect, it, vi } from 'vitest';
import {
  createManagedSessionSecurity,
  getPermissionTelemetryUrl,
  type PermissionDecision,
  shouldAllowPermissionRequest,
} from '../../../src/main/browser-views/managed-session-security.ts';
import { testDesktop } from '../../support/desktop.ts';

const TEAMS = 'https://teams.microsoft.com';

it.each([
  ['media', TEAMS, true],
  ['media', 'https://eu.teams.microsoft.com', true],
  ['media', 'https://notzoom.us', false],
  ['media', 'https://microsoft.com', false],
  ['media', 'http://teams.microsoft.com', false],
  ['media', 'http://localhost:3000', false],
  ['media', 'null', false],
  ['display-capture', TEAMS, true],
  ['display-capture', 'https://web.whatsapp.com', false],
  ['notifications', TEAMS, false],
  ['geolocation', TEAMS, false],
  ['openExternal', TEAMS, false],
])('answers %s for %s with %s on the page of a meeting', (permission, requestingUrl, granted) => {
  const page = { url: () => `${TEAMS}/v2/?call=7` };
  const mediaTypes = permission === 'media' ? (['audio', 'video'] as const) : [];
  expect(shouldAllowPermissionRequest({ page, permission, requestingUrl, mediaTypes })).toBe(
    granted,
  );
});

it.each([
  ['https://a.example/path', 'https://a.example', 'https://a.example/path'],
  ['https://a.example/path', 'https://frame.example', 'https://frame.example'],
  ['https://a.example/path', 'null', 'https://a.example/path'],
  ['about:blank', 'https://frame.example', 'https://frame.example'],
  ['about:blank', 'null', null],
])('on %s it says of %s that %s asked', (pageUrl, requestingUrl, told) => {
  expect(getPermissionTelemetryUrl(pageUrl, requestingUrl)).toBe(told);
});

it('tells each listener once of every answer, whatever another one does', async () => {
  const { desktop, host } = await testDesktop();
  const security = createManagedSessionSecurity(desktop);
  const hear = vi.fn<(decision: PermissionDecision) => void>();
  const fail = () => {
    throw new Error('a fault');
  };
  for (const listener of [fail, hear, hear, undefined]) {
    const installed = security.installManagedSessionSecurity('persist:browser', listener);
    expect(installed).toEqual({ success: true });
  }

  const session = desktop.sessions.fromPartition('persist:browser');
  const { page } = desktop.views.create({ session });
  await page.load(`${TEAMS}/meeting`);
  const wanted = ['media', 'geolocation', 'display-capture'] as const;
  for (const [request, permission] of wanted.entries()) {
    const media = ['audio'] as const;
    host.fire('page.permission', {
      page: page.id,
      request,
      origin: TEAMS,
      permission,
      media,
      byPerson: true,
    });
  }
  await expect.poll(() => host.asked('page.permit')).toHaveLength(3);

  expect(host.asked('page.permit').map(({ granted }) => granted)).toEqual([true, false, false]);
  expect(
    hear.mock.calls.map(([{ eventType, url, isMissed }]) => [eventType, url, isMissed]),
  ).toEqual([
    ['permission-allowed', `${TEAMS}/meeting`, false],
    ['permission-denied', `${TEAMS}/meeting`, true],
    ['permission-denied', `${TEAMS}/meeting`, true],
  ]);
});
