import { expect, it } from 'vitest';
import { createPageChannels } from '../../../../src/main/page-gate/doors/page-channels.ts';
import { managedBrowser } from '../../../../src/shared/contracts/page-bridge/managed-browser.ts';
import { doNotDisturb } from '../../../../src/shared/contracts/page-bridge/service-families.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';
import { openGate } from '../../../support/page-desktop.ts';

async function rig() {
  const { desktop, host } = await testDesktop();
  const { gate, setEpoch } = openGate();
  const log: string[] = [];
  const channels = createPageChannels({
    channels: desktop.channels,
    gate,
    callers: { workspace: () => true, panels: () => true },
    log: line => log.push(line),
  });
  const { page } = desktop.windows.create({ width: 10, height: 10 });
  const asked: unknown[][] = [];
  return {
    channels,
    gate,
    setEpoch,
    log,
    bridge: host.from(page),
    /** What the handlers were asked. */
    asked,
    answer(channel: string, answer: unknown) {
      channels.handle(channel, (_event, ...values) => {
        asked.push(values);
        return answer;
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
  const { gate, bridge, channels } = await rig();
  const calls = [managedBrowser.requestClose, managedBrowser.navigate, doNotDisturb.getDND];
  for (const call of calls) channels.answer<unknown, unknown>(call, () => 'done');
  gate.acquireBrowserViewHold();
  expect(await Promise.all(calls.map(({ channel }) => bridge.request(channel)))).toEqual([
    { success: false, closed: false, reason: 'untrusted_sender' },
    { success: false, error: 'Untrusted sender' },
    'done',
  ]);
});
