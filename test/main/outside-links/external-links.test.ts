import { expect, it, onTestFinished, vi } from 'vitest';
import { registerExternalLinkIpc } from '../../../src/main/outside-links/external-links.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { pageGround } from '../../support/page-ground.ts';

const CHANNEL = 'window:open-external';
const OUTSIDE = { protocol: 'external-open-v1', opened: true, destination: 'external' };

async function links({ opens = true } = {}) {
  for (const kind of ['log', 'warn', 'error'] as const) {
    const silent = vi.spyOn(console, kind).mockImplementation(() => {});
    onTestFinished(() => silent.mockRestore());
  }
  const rig = await pageGround();
  rig.host.reply('outside.open', () => opens);
  // Past the gate's own rules, which have tests of their own.
  const desktop = { ...rig.ground.desktop, channels: rig.desktop.channels };
  registerExternalLinkIpc({ ...rig.ground, desktop } as typeof rig.ground, {
    launchOfficeUri: address =>
      address.endsWith('bad')
        ? { accepted: false, reason: 'bad' }
        : { accepted: true, completion: Promise.resolve() },
    launchOfficeUriFireAndForget: () => false,
  });
  return rig;
}

it.each([
  ['https://a.example', 'https://a.example/'],
  ['mailto:a@a.example?subject=b', 'mailto:a@a.example?subject=b'],
  ['tel:+123', 'tel:+123'],
  ['ms-word:ofe|u|https://a.example/b.docx', undefined],
])('opens %j in another program', async (address, opened) => {
  const { host, page } = await links();
  expect(await page.request(CHANNEL, address)).toEqual(OUTSIDE);
  expect(host.asked('outside.open')[0]?.url).toBe(opened);
});

it.each([
  '',
  ' https://a.example',
  'https://',
  'https://me:secret@a.example',
  'file:///etc/passwd',
  'MAILTO:a@a.example',
  'tel:1%0A2',
  'mailto:\u202ea',
  `mailto:${'a'.repeat(2048)}`,
  'ms-word:bad',
  5,
])('opens nothing for %j', async address => {
  const { host, page } = await links();
  await expect(page.request(CHANNEL, address)).rejects.toThrow('EXTERNAL_OPEN_INVALID_URL');
  expect(host.asked('outside.open')).toEqual([]);
});

it('shows an address of the workspace inside it, for whoever does not wait too', async () => {
  const { page, told } = await links();
  const url = `${LOCAL_ORIGIN}/files`;
  expect(await page.request(CHANNEL, url)).toEqual({ ...OUTSIDE, destination: 'panel' });
  page.send(CHANNEL, url);
  const shown = { channel: 'os:open-content', values: [{ url, container: 'panel' }] };
  expect(told()).toEqual([shown, shown]);
});

it('says that no program took it, and opens nothing for another page', async () => {
  const { desktop, host, page } = await links({ opens: false });
  await expect(page.request(CHANNEL, 'tel:1')).rejects.toThrow('EXTERNAL_OPEN_LAUNCH_FAILED');
  const other = desktop.windows.create({ width: 300, height: 200 });
  await expect(host.from(other.page).request(CHANNEL, 'tel:1')).rejects.toThrow(
    'EXTERNAL_OPEN_DENIED',
  );
});
