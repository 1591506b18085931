import { expect, onTestFinished, test, vi } from 'vitest';
import { openRecorder } from '../../../programs/pages/app/recording/recorder.ts';
import {
  remoteRecorder,
  shareRecorder,
} from '../../../programs/pages/app/recording/shared-recorder.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { playedFiles } from '../../support/played-files.ts';
import '../../support/page-globals.ts';

const { fileActs } = await import('../../../programs/pages/app/files/file-acts.ts');
const { keptRecording } = await import('../../../programs/pages/app/recording/kept-recording.ts');
const { texts } = await import('../../../programs/pages/app/words.ts');

class PlayedRecorder {
  state = 'inactive';
  readonly mimeType = 'video/webm';
  ondataavailable = (_: { data: Blob }) => {};
  onstop = () => {};
  start() {
    this.state = 'recording';
  }
  stop() {
    this.state = 'inactive';
    this.ondataavailable({ data: new Blob(['the last words']) });
    this.onstop();
  }
}

const stream = { getTracks: () => [], getAudioTracks: () => [] } as unknown as MediaStream;

test.each([
  [true, 'idle'],
  [false, 'not-kept'],
])('a recording ends, and the next can begin, whether it can be kept (%s)', async (isKept, is) => {
  vi.stubGlobal('MediaRecorder', PlayedRecorder);
  onTestFinished(() => void vi.unstubAllGlobals());
  const ends: boolean[] = [];
  const reports: (readonly string[])[] = [];
  const recorder = openRecorder({
    open: { voice: async () => stream, screen: async () => stream },
    openSettings() {},
    begin: () => ({
      keep: () => (isKept ? Promise.resolve() : Promise.reject(new Error('unreadable'))),
      onEnd: isKept => ends.push(isKept),
    }),
    idleLock: { report: ({ kinds }) => void reports.push(kinds) },
    clock: manualClock(),
  });
  await recorder.start('voice');
  await recorder.stop();
  expect(recorder.state().is).toBe(is);
  expect(ends).toEqual([isKept]);
  expect(reports.at(-1)).toEqual([]);
  await recorder.start('voice');
  expect(recorder.state().is).toBe('recording');
});

test('of a recording that breaks off its last seconds are lost, and half a minute of a long one', async () => {
  const unkeptSeconds: number[] = [];
  let pieces = 0;
  let kept = 0;
  class Talk extends PlayedRecorder {
    override start(every = 0) {
      super.start();
      const talk = async () => {
        for (; pieces < 60; unkeptSeconds.push(((pieces - kept) * every) / 1000)) {
          pieces += 1;
          this.ondataavailable({ data: new Blob(['.']) });
          await new Promise(setImmediate);
        }
      };
      setImmediate(talk);
    }
  }
  vi.stubGlobal('MediaRecorder', Talk);
  onTestFinished(() => void vi.unstubAllGlobals());
  const recorder = openRecorder({
    open: { voice: async () => stream, screen: async () => stream },
    openSettings() {},
    begin: () => ({
      async keep({ size }) {
        kept = size;
      },
      onEnd() {},
    }),
    idleLock: undefined,
    clock: manualClock(),
  });
  await recorder.start('voice');
  await expect.poll(() => unkeptSeconds.length).toBe(60);
  expect(Math.max(...unkeptSeconds.slice(0, 6))).toBe(0);
  expect(Math.max(...unkeptSeconds)).toBeLessThan(30);
});

test('a screen is recorded on when the microphone goes, until what is seen goes too', async () => {
  vi.stubGlobal('MediaRecorder', PlayedRecorder);
  onTestFinished(() => void vi.unstubAllGlobals());
  const [seen, heard] = ['video', 'audio'].map(kind => ({ kind, onended() {}, stop() {} }));
  const shared = { getTracks: () => [seen, heard], getAudioTracks: () => [heard] };
  const onSilence = vi.fn();
  const recorder = openRecorder({
    open: { voice: async () => null, screen: async () => shared as unknown as MediaStream },
    openSettings() {},
    begin: () => ({ keep: async () => {}, onEnd() {}, onSilence }),
    idleLock: undefined,
    clock: manualClock(),
  });
  await recorder.start('screen');
  heard?.onended();
  expect(recorder.state()).toMatchObject({ is: 'recording', hearsVoice: false });
  expect(onSilence).toHaveBeenCalledOnce();
  seen?.onended();
  await expect.poll(() => recorder.state().is).toBe('idle');
});

test('what ended before it could be recorded leaves nothing under way', async () => {
  class Late extends PlayedRecorder {
    override start() {
      throw new Error('The stream is inactive.');
    }
  }
  vi.stubGlobal('MediaRecorder', Late);
  onTestFinished(() => void vi.unstubAllGlobals());
  const [begin, report] = [vi.fn(() => ({ keep: async () => {}, onEnd() {} })), vi.fn()];
  const recorder = openRecorder({
    open: { voice: async () => stream, screen: async () => stream },
    openSettings() {},
    begin,
    idleLock: { report },
    clock: manualClock(),
  });
  await recorder.start('voice');
  expect(recorder.state().is).toBe('no-microphone');
  expect([...begin.mock.calls, ...report.mock.calls]).toEqual([]);
});

test('other windows hear that a recording ended with the page that made it', async () => {
  const clock = manualClock();
  const elsewhere = remoteRecorder(clock);
  const page = new BroadcastChannel('recording');
  onTestFinished(() => page.close());
  page.postMessage({ is: 'recording', what: 'voice', hearsVoice: true, ranMs: 0 });
  await expect.poll(() => elsewhere.state().is).toBe('recording');
  const stop = async () => {};
  shareRecorder(
    { state: () => ({ is: 'idle' }), onChange: () => stop, start: stop, stop, openSettings() {} },
    clock,
  );
  await expect.poll(() => elsewhere.state().is).toBe('idle');
});

test('what the computer refused can be allowed from another window too', async () => {
  const openSettings = vi.fn();
  const clock = manualClock();
  const recorder = openRecorder({
    open: { voice: async () => null, screen: async () => null },
    openSettings,
    begin: () => ({ keep: async () => {}, onEnd() {} }),
    idleLock: undefined,
    clock,
  });
  shareRecorder(recorder, clock);
  const elsewhere = remoteRecorder(clock);
  await elsewhere.start('voice');
  await expect.poll(() => elsewhere.state().is).toBe('microphone-refused');
  elsewhere.openSettings();
  await expect.poll(() => openSettings.mock.calls).toEqual([['microphone']]);
  await recorder.start('screen');
  recorder.openSettings();
  expect(openSettings).toHaveBeenLastCalledWith('screen');
});

test('two recordings of one minute have names of their own', async () => {
  const { kept, clock } = playedFiles();
  const begin = keptRecording(kept, clock);
  for (let time = 0; time < 2; time += 1) await begin('voice').keep(new Blob(['words']));
  expect(new Set(kept.all()?.map(({ name }) => name)).size).toBe(2);
});

test('a recording can be deleted once it has ended', async () => {
  const { kept, clock } = playedFiles();
  const { keep, onEnd } = keptRecording(kept, clock)('voice');
  await keep(new Blob(['words']));
  const acts = () =>
    kept.all()?.flatMap(file => fileActs(file, { files: kept, copies: undefined, show() {} }));
  const deletable = () => acts()?.some(({ name }) => name === texts.deleteFile);
  expect(deletable()).toBe(false);
  vi.stubGlobal('document', { hasFocus: () => true });
  onTestFinished(() => void vi.unstubAllGlobals());
  onEnd(true);
  expect(deletable()).toBe(true);
});
