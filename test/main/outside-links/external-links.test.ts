import { expect, it, onTestFinished, vi } from 'vitest';
import type { ExternalAddressAnswer } from '../../../src/main/outside-links/external-address-question.ts';
import { registerExternalLinkIpc } from '../../../src/main/outside-links/external-links.ts';
import { LOCAL_ORIGIN } from '../../../src/shared/contracts/local-constants.ts';
import { settled } from '../../support/manual-clock.ts';
import { pageGround } from '../../support/page-ground.ts';

const CHANNEL = 'window:open-external';
const OUTSIDE = { protocol: 'external-open-v1', opened: true, destination: 'external' };
const REFUSED = `local-shell ${CHANNEL} refused: LOCAL_OPEN_EXTERNAL_REFUSED`;

async function links(answer: () => Promise<ExternalAddressAnswer> = async () => 'open') {
  for (const kind of ['log', 'warn', 'error'] as const) {
    const silent = vi.spyOn(console, kind).mockImplementation(() => {});
    onTestFinished(() => silent.mockRestore());
  }
  const rig = await pageGround();
  const ask = vi.fn(answer);
  registerExternalLinkIpc(rig.ground, { ask });
  return { ...rig, ask, opened: () => rig.host.asked('outside.open').map(({ url }) => url) };
}

it.each([
  ['https://a.example', 'https://a.example/', 0],
  ['mailto:a@a.example?subject=b', 'mailto:a@a.example?subject=b', 1],
  ['tel:+123', 'tel:+123', 1],
])('opens %j in another program', async (address, opened, questions) => {
  const { page, ask, opened: allOpened } = await links();
  expect(await page.request(CHANNEL, address)).toEqual(OUTSIDE);
  page.send(CHANNEL, address);
  await expect.poll(allOpened).toEqual([opened, opened]);
  expect(ask).toHaveBeenCalledTimes(2 * questions);
});

it.each([
  ['', [REFUSED]],
  ['https://me:secret@a.example', [REFUSED]],
  ['http://a.example/', [REFUSED]],
  ['MAILTO:a@a.example', [REFUSED]],
  ['ms-word:ofe|u|https://firm.sharepoint.com/plan.docx', [REFUSED]],
  [['https://a.example'], [REFUSED]],
  // Not for this rule to tell: the person is never asked about such a one.
  ['tel:1%0A2', []],
  [`mailto:${'a'.repeat(2048)}`, []],
])('opens nothing for %.60j', async (address, told) => {
  const { page, ask, log, opened } = await links();
  await expect(page.request(CHANNEL, address)).rejects.toThrow('EXTERNAL_OPEN_INVALID_URL');
  expect(log).toEqual(told);
  page.send(CHANNEL, address);
  await settled();
  expect([opened(), ask.mock.calls]).toEqual([[], []]);
});

it('opens no mail that the person did not let go', async () => {
  const { page, opened } = await links(async () => 'refuse');
  await expect(page.request(CHANNEL, 'tel:1')).rejects.toThrow('EXTERNAL_OPEN_DENIED');
  expect(opened()).toEqual([]);
});

it('opens no address that was agreed to in an earlier unlock', async () => {
  const answers: ((said: 'open') => void)[] = [];
  const { page, setEpoch, opened } = await links(
    () => new Promise(resolve => answers.push(resolve)),
  );
  const answered = page.request(CHANNEL, 'tel:123');
  page.send(CHANNEL, 'tel:123');
  await expect.poll(() => answers).toHaveLength(2);
  setEpoch(2);
  for (const say of answers) say('open');
  expect(await answered).toBeUndefined();
  await settled();
  expect(opened()).toEqual([]);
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
  const { desktop, host, page } = await links();
  host.reply('outside.open', () => false);
  await expect(page.request(CHANNEL, 'tel:1')).rejects.toThrow('EXTERNAL_OPEN_LAUNCH_FAILED');
  const other = desktop.windows.create({ width: 300, height: 200 });
  await expect(host.from(other.page).request(CHANNEL, 'tel:1')).rejects.toThrow(
    'EXTERNAL_OPEN_DENIED',
  );
});
