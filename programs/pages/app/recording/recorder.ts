import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { succeeds } from '../../../../src/shared/guarded.ts';
import { singleFlight } from '../../../../src/shared/queues.ts';
import { type Clock, every } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';

export const RECORDED = Object.freeze(['voice', 'screen'] as const);
export type Recorded = (typeof RECORDED)[number];

/** The computer itself keeps it from the program. */
const REFUSALS = { voice: 'microphone-refused', screen: 'screen-refused' } as const;
type Refusal = (typeof REFUSALS)[Recorded];

export type RecorderState =
  | { readonly is: 'idle' | 'starting' | 'saving' | 'no-microphone' | 'not-kept' | Refusal }
  | {
      readonly is: 'recording';
      readonly what: Recorded;
      /** A screen is recorded also where there is no microphone. */
      readonly hearsVoice: boolean;
      readonly since: number;
    };

export interface Recording {
  /** Takes it as far as it has come each time; rejects when that can no longer be read. */
  readonly keep: (content: Blob) => Promise<void>;
  readonly onEnd: (isKept: boolean) => void;
  /** From now on it has the picture alone. */
  readonly onSilence?: () => void;
}

interface RecorderPorts {
  /** Null where the computer keeps it from the program; rejects when there is none else. */
  readonly open: Readonly<Record<Recorded, () => Promise<MediaStream | null>>>;
  /** Of the computer, where the person can let the program have it. */
  readonly openSettings: (kind: 'microphone' | 'screen') => void;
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
/** All of a short one is kept but its last piece: most of what people say to themselves is short. */
const PIECE_MS = 5000;
/** No more pieces than this are lost of a longer one when the page breaks off, */
const MOST_UNKEPT = 6;
/** or an eighth of what is larger than this: each time, the whole of it is written anew. */
const LARGE = 32_000_000;

export function openRecorder({ open, openSettings, begin, idleLock, clock }: RecorderPorts) {
  const state = shownValue<RecorderState>({ is: 'idle' });
  let end: (() => Promise<boolean>) | null = null;

  /** Answers what ends it, and then whether all that was recorded is kept. */
  function record(what: Recorded, stream: MediaStream) {
    const recorder = new MediaRecorder(stream);
    // First: it throws when the microphone was pulled out again, and then nothing has begun.
    recorder.start(PIECE_MS);
    const { keep, onEnd, onSilence } = begin(what);
    const pieces: Blob[] = [];
    let size = 0;
    let kept = 0;
    const keepAll = singleFlight(async () => {
      while (kept < size) {
        const all = size;
        await keep(new Blob(pieces, { type: recorder.mimeType }));
        kept = all;
      }
    });
    recorder.ondataavailable = ({ data }) => {
      pieces.push(data);
      size += data.size;
      // The computer has no room for more of it: what was kept before stays.
      const isDue = size < LARGE && pieces.length % MOST_UNKEPT === 0;
      if (isDue || size > kept * 1.125) keepAll().catch(stop);
    };
    const stopped = new Promise(resolve => {
      recorder.onstop = resolve;
    });
    const report = () => idleLock?.report({ kinds: [KINDS[what]] });
    report();
    const stopReports = every(clock, REPORT_MS, report);
    function goOnSilently() {
      const now = state.now();
      if (now.is !== 'recording') return;
      state.become({ ...now, hearsVoice: false });
      onSilence?.();
    }
    // The microphone was pulled out, or the use of either forbidden.
    for (const track of stream.getTracks()) {
      const isNeeded = what === 'voice' || track.kind === 'video';
      track.onended = () => void (isNeeded ? stop() : goOnSilently());
    }
    return async () => {
      if (recorder.state !== 'inactive') recorder.stop();
      await stopped;
      for (const track of stream.getTracks()) track.stop();
      const isKept = await succeeds(keepAll());
      stopReports();
      idleLock?.report({ kinds: [] });
      onEnd(isKept);
      return isKept;
    };
  }

  const stop = singleFlight(async () => {
    if (end === null) return;
    state.become({ is: 'saving' });
    const isKept = await end();
    end = null;
    state.become({ is: isKept ? 'idle' : 'not-kept' });
  });

  return Object.freeze({
    state: state.now,
    onChange: state.onChange,
    async start(what: Recorded) {
      const { is } = state.now();
      if (is === 'starting' || is === 'recording' || is === 'saving') return;
      state.become({ is: 'starting' });
      try {
        const stream = await open[what]();
        if (stream === null) {
          state.become({ is: REFUSALS[what] });
          return;
        }
        const hearsVoice = stream.getAudioTracks().length > 0;
        end = record(what, stream);
        state.become({ is: 'recording', what, hearsVoice, since: clock.elapsed() });
      } catch {
        // Who does not share the screen knows why.
        state.become({ is: what === 'voice' ? 'no-microphone' : 'idle' });
      }
    },
    /** Resolves once the recording is kept, as far as it can be. */
    stop,
    /** After a refusal, where the person can take it back. */
    openSettings() {
      const { is } = state.now();
      if (is === REFUSALS.voice) openSettings('microphone');
      if (is === REFUSALS.screen) openSettings('screen');
    },
  });
}
