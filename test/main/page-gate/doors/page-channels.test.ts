import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import {
  createPageChannels,
  type PageChannelPorts,
} from '../../../../src/main/page-gate/doors/page-channels.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';
import { openGate } from '../../../support/page-desktop.ts';

async function rig(ports: Partial<PageChannelPorts> = {}) {
  const { desktop, host, folder } = await testDesktop();
  const { gate, setEpoch } = openGate();
  const log: string[] = [];
  const channels = createPageChannels({
    channels: desktop.channels,
    gate,
    platform: process.platform,
    temporaryFolder: () => folder,
    writeLocalInternetMark: async () => true,
    askToOpenExternalAddress: async () => 'open',
    log: line => log.push(line),
    ...ports,
  });
  const { page } = desktop.windows.create({ width: 10, height: 10 });
  const asked: unknown[][] = [];
  return {
    channels,
    gate,
    setEpoch,
    log,
    folder,
    page,
    bridge: host.from(page),
    /** What the handlers were asked. */
    asked,
    answer(channel: string, ...answers: unknown[]) {
      channels.handle(channel, (_event, ...values) => {
        asked.push(values);
        return answers.length > 1 ? answers.shift() : answers[0];
      });
    },
  };
}
type Rig = Awaited<ReturnType<typeof rig>>;

it.each<[string, (rig: Rig) => void, string]>([
  ['closed', ({ setEpoch }) => setEpoch(null), 'LOCAL_GATE_LOCKED'],
  ['covered', ({ gate }) => gate.beginCoverMode(), 'LOCAL_GATE_COVERED'],
  ['waiting for a PIN', ({ gate }) => gate.acquireSecretEntryHold(), 'LOCAL_GATE_SECRET_ENTRY'],
])('answers no page while the workspace is %s', async (_when, begin, code) => {
  const made = await rig();
  const { channels, bridge, asked, log } = made;
  made.answer('file:save-to-computer', { ok: true });
  channels.on('note', (_event, ...values) => void asked.push(values));
  channels.answerRead('name', () => asked.push(['name']));
  begin(made);
  expect(await bridge.request('file:save-to-computer', { op: 'begin' })).toBeUndefined();
  bridge.send('note', 1);
  expect(bridge.read('name')).toBeNull();
  expect(asked).toEqual([]);
  expect(log).toEqual([`local-files save-to-computer refused by the gate: ${code}`]);
});

it('gives no answer, and no failure, across a lock', async () => {
  const { channels, bridge, setEpoch, log } = await rig();
  const ends: (() => void)[] = [];
  const waits = () => new Promise<string>(resolve => ends.push(() => resolve('secret')));
  channels.handle('file:save', waits);
  channels.handle('fails', () => waits().then(() => Promise.reject(new Error('secret'))));
  const answers = [bridge.request('file:save'), bridge.request('fails')];
  await settled();
  setEpoch(2);
  for (const end of ends) end();
  expect(await Promise.all(answers)).toEqual([undefined, undefined]);
  expect(log.at(-1)).toBe('local-files save-into-kelvora refused by the gate: LOCAL_GATE_CHANGED');
});

it('refuses the embedded views alone while they are held', async () => {
  const { gate, bridge, answer } = await rig();
  const channels = ['managed-browser:request-close', 'managed-browser:navigate', 'other'];
  for (const channel of channels) answer(channel, 'done');
  gate.acquireBrowserViewHold();
  expect(await Promise.all(channels.map(channel => bridge.request(channel)))).toEqual([
    { success: false, closed: false, reason: 'untrusted_sender' },
    { success: false, error: 'Untrusted sender' },
    'done',
  ]);
});

it.each([
  ['https://example.org/', 'open', 'handled'],
  ['mailto:a@b.test', 'open', 'handled'],
  ['mailto:a@b.test', 'not-asked', 'handled'],
  ['mailto:a@b.test', 'refuse', 'EXTERNAL_OPEN_DENIED'],
  ['MAILTO:a@b.test', 'open', 'EXTERNAL_OPEN_INVALID_URL'],
  ['http://example.org/', 'open', 'EXTERNAL_OPEN_INVALID_URL'],
] as const)('opens %s after the answer %s: %s', async (address, said, result) => {
  const { bridge, answer, channels, asked } = await rig({
    askToOpenExternalAddress: async () => said,
  });
  answer('window:open-external', 'handled');
  channels.on('window:open-external', (_event, ...values) => void asked.push(values));
  const answered = bridge.request('window:open-external', address);
  expect(await answered.catch((error: Error) => error.message)).toBe(result);
  bridge.send('window:open-external', address);
  await settled();
  expect(asked).toEqual(result === 'handled' ? [[address], [address]] : []);
});

it('opens no address that was agreed to in an earlier unlock', async () => {
  const answers: ((said: 'open') => void)[] = [];
  const { bridge, answer, channels, asked, setEpoch } = await rig({
    askToOpenExternalAddress: () => new Promise(resolve => answers.push(resolve)),
  });
  answer('window:open-external', 'handled');
  channels.on('window:open-external', () => void asked.push([]));
  const answered = bridge.request('window:open-external', 'tel:123');
  bridge.send('window:open-external', 'tel:123');
  await settled();
  setEpoch(2);
  for (const say of answers) say('open');
  expect([answers.length, await answered, asked]).toEqual([2, undefined, []]);
});

it('outlives a listener that fails once the person has agreed', async () => {
  const { bridge, channels, log } = await rig();
  channels.on('window:open-external', () => {
    throw new TypeError('tel:123');
  });
  bridge.send('window:open-external', 'tel:123');
  await settled();
  expect(log).toEqual(['local-shell window:open-external failed: TypeError']);
});

it.each([
  ['inside', true, 'staged', true, []],
  ['inside', false, null, false, ['LOCAL_DRAG_STAGE_MARK_NOT_WRITTEN']],
  ['outside', true, null, true, ['LOCAL_DRAG_STAGE_MARK_NOT_WRITTEN']],
])(
  'a file %s the stage, marked: %s, may leave: %s',
  async (where, marked, result, stays, codes) => {
    const { bridge, answer, folder, log } = await rig({
      writeLocalInternetMark: async () => marked,
    });
    const stage = join(folder, 'kelvora-drag-stage', where === 'inside' ? '1' : '..');
    mkdirSync(join(folder, 'kelvora-drag-stage', '1'), { recursive: true });
    const file = join(stage, 'letter.docx');
    writeFileSync(file, '');
    answer('file:stage-for-drag', file);
    expect(await bridge.request('file:stage-for-drag')).toBe(result && file);
    expect(existsSync(file)).toBe(stays);
    expect(log).toEqual(codes.map(code => `local-shell file:stage-for-drag refused: ${code}`));
  },
);

it.each<[string, (rig: Rig) => void, boolean]>([
  ['a lock', ({ setEpoch }) => setEpoch(null), false],
  ['a cover', ({ gate }) => gate.beginCoverMode(), true],
])('deals with a staged file that %s has overtaken', async (_what, begin, stays) => {
  let mark = (_written: boolean) => {};
  const made = await rig({
    writeLocalInternetMark: () => new Promise(resolve => (mark = resolve)),
  });
  const { bridge, answer, folder } = made;
  const file = join(folder, 'kelvora-drag-stage', 'letter.docx');
  mkdirSync(dirname(file));
  writeFileSync(file, '');
  answer('file:stage-for-drag', file);
  const staged = bridge.request('file:stage-for-drag');
  await settled();
  begin(made);
  mark(true);
  expect([await staged, existsSync(file)]).toEqual([stays ? file : undefined, stays]);
});

it('starts no drag of a file or picture that was not staged', async () => {
  const { bridge, channels, folder, asked, log } = await rig();
  channels.on('file:start-drag', (_event, drag) => void asked.push([drag]));
  const staged = join(folder, 'kelvora-drag-stage', '1', 'a.png');
  const drags = [
    { filePath: staged, iconPath: staged },
    { filePath: staged, iconPath: join(folder, 'a.png') },
    { filePath: join(folder, 'kelvora-drag-stage'), iconPath: staged },
    { filePath: join(folder, 'kelvora-drag-stage-2', 'a'), iconPath: staged },
    null,
  ];
  for (const drag of drags) bridge.send('file:start-drag', drag);
  expect(asked).toEqual([[drags[0]]]);
  expect(log.filter(line => line.endsWith('LOCAL_DRAG_NOT_STAGED'))).toHaveLength(4);
});

const saved = { ok: true, path: '/home/a/b.txt' };
it.each<[string, unknown, boolean, readonly string[]]>([
  ['begin', { ok: true }, true, []],
  ['commit', saved, true, ['saved']],
  ['commit', saved, false, ['saved (the mark was not written)']],
  ['abort', { ok: true }, true, ['stopped']],
  ['chunk', { ok: false, code: 'disk_full' }, true, ['disk_full (at chunk)']],
  ['commit', { ok: false, code: '/home/a/b' }, true, ['write_failed (at commit)']],
  ['other', null, true, ['write_failed']],
])('tells how a save ended: %s, %j, marked: %s', async (op, result, marked, ends) => {
  const { bridge, answer, log } = await rig({ writeLocalInternetMark: async () => marked });
  answer('file:save-to-computer', result);
  expect(await bridge.request('file:save-to-computer', { op })).toEqual(result);
  const told = ends.map(end => `local-files save-to-computer ended: ${end}`);
  expect(log.filter(line => line.startsWith('local-files'))).toEqual(told);
});

it('knows the files that a page saved last', async () => {
  const { bridge, answer, log, channels } = await rig();
  channels.handle('file:save-to-computer', (_event, request) => request);
  answer('file:open-saved-to-computer', { ok: false });
  const names = Array.from({ length: 33 }, (_, at) => `/home/a/${at}`);
  for (const path of names) {
    await bridge.request('file:save-to-computer', { op: 'commit', ok: true, path });
  }
  log.length = 0;
  for (const path of [names[0], names[1]])
    await bridge.request('file:open-saved-to-computer', path);
  expect(log).toEqual([
    'local-files open-saved-to-computer ended: refused (not a copy this window saved)',
    'local-files open-saved-to-computer ended: not opened by the computer',
  ]);
});

it('keeps the zoom that a page has taken within the range of the shell', async () => {
  const { bridge, answer, page, gate } = await rig();
  answer('display:set-zoom-factor', false, true);
  page.setZoom(4);
  await bridge.request('display:set-zoom-factor', 4);
  expect(gate.lastAppliedZoom()).toBeNull();
  await bridge.request('display:set-zoom-factor', 4);
  expect(gate.lastAppliedZoom()).toBe(1.5);
});
