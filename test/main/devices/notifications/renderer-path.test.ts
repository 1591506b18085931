/*
 * Checks which strings count as a link into the application itself: rooted paths and fragments
 * pass, other values do not.
 */
import { expect, it } from 'vitest';
import { isSafeRendererPath } from '../../../../src/main/devices/notifications/notification-options.ts';

it('lets a link lead only into the application itself', () => {
  for (const link of ['/mail?id=1', '/', '#top', '#'])
    expect([link, isSafeRendererPath(link)]).toEqual([link, true]);
  // URL parsers read a backslash like a slash in web addresses, so the mixed forms would name a
  // host just as two slashes do.
  const others = [
    '',
    'mail',
    '//host',
    '/\\host',
    '\\/host',
    'https://host',
    '/to?https://host',
    'javascript:1',
    '/a\n',
    null,
  ];
  for (const link of others) expect([link, isSafeRendererPath(link)]).toEqual([link, false]);
});
