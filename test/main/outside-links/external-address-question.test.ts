import { expect, it, vi } from 'vitest';
import {
  createExternalAddressQuestion,
  shownAddress,
} from '../../../src/main/outside-links/external-address-question.ts';
import { testDesktop } from '../../support/desktop.ts';
import { OWN, testPageDesktop } from '../../support/page-desktop.ts';

const MAIL = 'mailto:dana@example.org';

async function question() {
  const { desktop, host } = await testDesktop();
  const { pageDesktop, gate } = testPageDesktop(desktop);
  const { page } = pageDesktop.windows.create({
    width: 800,
    height: 600,
    page: OWN,
  });
  const { ask } = createExternalAddressQuestion({
    desktop: pageDesktop,
    gate,
    language: () => 'en',
  });
  return { host, gate, page, ask: (address: unknown) => ask(page, address) };
}

it('opens only what the person let go, and asks no more about that kind if they wish', async () => {
  const { host, ask } = await question();
  expect(await ask(MAIL)).toBe('refuse');
  host.reply('dialog.message', () => ({ button: 0, checked: true }));
  expect([await ask(MAIL), await ask('mailto:noa@example.org')]).toEqual(['open', 'open']);
  await ask('tel:+972%203%20123');
  expect(host.asked('dialog.message')).toMatchObject([
    { message: 'Open this address in your mail program?', detail: 'dana@example.org' },
    { checkbox: "Don't ask again for e-mail addresses" },
    { detail: '+972 3 123' },
  ]);
});

it('refuses a second question, and the first once a lock begins', async () => {
  const { host, gate, ask } = await question();
  host.reply('dialog.message', () =>
    vi.waitUntil(() => host.asked('dialog.close').length > 0 && { button: -1, checked: false }, {
      timeout: 60_000,
    }),
  );
  const first = ask(MAIL);
  expect(await ask('tel:1')).toBe('refuse');
  gate.acquireSecretEntryHold();
  expect([await first, await ask(MAIL)]).toEqual(['refuse', 'refuse']);
  expect(host.asked('dialog.message')).toHaveLength(1);
});

it('leaves every doubtful address to others', async () => {
  const { host, ask } = await question();
  const doubtful = [
    `${MAIL} `,
    `${MAIL}%0A`,
    `${MAIL}\u202e`,
    `mailto:${'a'.repeat(2042)}`,
    MAIL.toUpperCase(),
    'https://example.org',
    null,
  ];
  for (const address of doubtful)
    expect([address, await ask(address)]).toEqual([address, 'not-asked']);
  expect(host.asked('dialog.message')).toEqual([]);
});

it.each([
  ['mailto:dana@example.org?subject=Hello%3F', 'dana@example.org'],
  ['tel:+1%20%20555 1', '+1 555 1'],
  ['mailto:%zz', '%zz'],
  [`mailto:${'😀'.repeat(201)}`, `${'😀'.repeat(200)}…`],
])('shows %j as %j', (address, shown) => {
  expect(shownAddress(address)).toBe(shown);
});
