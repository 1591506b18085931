import { expect, it } from 'vitest';
import { createPageChannels } from '../../../../src/main/page-gate/doors/page-channels.ts';
import { managedBrowser } from '../../../../src/shared/contracts/page-bridge/managed-browser.ts';
import { anybody, workspace } from '../../../../src/shared/contracts/page-bridge/page-call.ts';
import { doNotDisturb } from '../../../../src/shared/contracts/page-bridge/service-families.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';
import { openGate } from '../../../support/page-desktop.ts';

async function rig() {
  const { desktop, host } = await testDesktop();
  const { gate, setEpoch } = openGate();
  const log: string[] = [];
  const callers = { workspace: () => true, panels: () => true };
  const channels = createPageChannels({
    channels: desktop.channels,
    gate,
    callers,
    log: line => log.push(line),
  });
  const { page } = desktop.windows.create({ width: 10, height: 10 });
  const asked: unknown[][] = [];
  return {
    channels,
    callers,
    gate,
    setEpoch,
    log,
    bridge: host.from(page),
    /** What the handlers were asked. */
    asked,
    answer(channel: string, answer: unknown) {
      channels.answer(anybody.asks(channel, 'shaped'), (_event, ...values) => {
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
  channels.answer(anybody.sends('note', 'shaped'), (_event, ...values) => void asked.push(values));
  channels.answer(anybody.reads('name'), () => asked.push(['name']));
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
  channels.answer(anybody.asks('file:save', 'shaped'), waits);
  channels.answer(anybody.asks('fails', 'shaped'), () =>
    waits().then(() => Promise.reject(new Error('secret'))),
  );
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

it('asks who calls before any answer is made, and gives others what the row says', async () => {
  const { channels, bridge, callers, asked } = await rig();
  const answer = () => asked.push(['answered']);
  const failing = workspace.asks<() => number>('open').othersGet(new Error('denied'));
  channels.answer(workspace.asks<() => number>('count').othersGet(0), answer);
  channels.answer(workspace.sends('do'), answer);
  channels.answer(workspace.reads('name'), answer);
  channels.answer(failing, answer);
  callers.workspace = () => false;
  expect([await bridge.request('count'), bridge.read('name')]).toEqual([0, null]);
  await expect(bridge.request('open')).rejects.toThrow('denied');
  bridge.send('do');
  expect(asked).toEqual([]);
  callers.workspace = () => true;
  expect(await bridge.request('count')).toBe(1);
});
