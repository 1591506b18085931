import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { type Clock, every } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';

export const RECORDED = Object.freeze(['voice', 'screen'] as const);
export type Recorded = (typeof RECORDED)[number];

export type RecorderState =
  | { readonly is: 'idle' | 'starting' | 'saving' | 'no-microphone' }
  | {
      readonly is: 'recording';
      readonly what: Recorded;
      /** A screen is recorded also where there is no microphone. */
      readonly hearsVoice: boolean;
      readonly since: number;
    };

export interface Recording {
  /** Takes it as far as it has come each time. */
  readonly keep: (content: Blob) => Promise<void>;
  /** Hears that all of it is kept. */
  readonly onKept: () => void;
}

export interface RecorderPorts {
  /** Rejects when the person, or their computer, gives none. */
  readonly open: Readonly<Record<Recorded, () => Promise<MediaStream>>>;
  readonly begin: (what: Recorded) => Recording;
  /** Hears what is recorded, and then does not lock the workspace under it. */
  readonly idleLock: Pick<LocalShellBridge['idleLock'], 'report'> | undefined;
  readonly clock: Clock;
}

export type Recorder = ReturnType<typeof openRecorder>;

/** As the program knows them. */
const KINDS = { voice: 'voice-memo', screen: 'screen-recorder' } as const;

/** A report lapses after a minute. */
const REPORT_MS = 20_000;
/** No more than this is lost when the page breaks off, */
const MOST_UNKEPT_MS = 30_000;
/** or an eighth of what is larger than this: each time, the whole of it is written anew. */
const LARGE = 32_000_000;

export function openRecorder({ open, begin, idleLock, clock }: RecorderPorts) {
  const state = shownValue<RecorderState>({ is: 'idle' });
  let end: (() => Promise<void>) | null = null;

  /** Answers what ends it and keeps what was recorded. */
  function record(what: Recorded, stream: MediaStream) {
    const recorder = new MediaRecorder(stream);
    const { keep, onKept } = begin(what);
    const pieces: Blob[] = [];
    let size = 0;
    let kept = 0;
    const keepAll = singleFlight(async () => {
      while (kept < size) {
        kept = size;
        await keep(new Blob(pieces, { type: recorder.mimeType }));
      }
    });
    recorder.ondataavailable = ({ data }) => {
      pieces.push(data);
      size += data.size;
      if (size < LARGE || size > kept * 1.125) void keepAll();
    };
    const stopped = new Promise(resolve => {
      recorder.onstop = resolve;
    });
    const report = () => idleLock?.report({ kinds: [KINDS[what]] });
    report();
    const stopReports = every(clock, REPORT_MS, report);
    recorder.start(MOST_UNKEPT_MS);
    // The microphone was pulled out, or the use of either forbidden.
    for (const track of stream.getTracks()) track.onended = () => void stop();
    return async () => {
      if (recorder.state !== 'inactive') recorder.stop();
      await stopped;
      for (const track of stream.getTracks()) track.stop();
      await keepAll();
      stopReports();
      idleLock?.report({ kinds: [] });
      onKept();
    };
  }

  const stop = singleFlight(async () => {
    if (end === null) return;
    state.become({ is: 'saving' });
    await end();
    end = null;
    state.become({ is: 'idle' });
  });

  return Object.freeze({
    state: state.now,
    onChange: state.onChange,
    async start(what: Recorded) {
      const { is } = state.now();
      if (is !== 'idle' && is !== 'no-microphone') return;
      state.become({ is: 'starting' });
      try {
        const stream = await open[what]();
        const hearsVoice = stream.getAudioTracks().length > 0;
        end = record(what, stream);
        state.become({ is: 'recording', what, hearsVoice, since: clock.elapsed() });
      } catch {
        // Who does not share the screen knows why.
        state.become({ is: what === 'voice' ? 'no-microphone' : 'idle' });
      }
    },
    /** Resolves once the recording is kept. */
    stop,
  });
}
