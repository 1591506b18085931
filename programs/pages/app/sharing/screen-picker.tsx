/*
 * Puts the program's request for a screen before the person and sends back the answer under the
 * request's id. An answer is either null, for cancelling, or the chosen source and whether sound
 * goes with it. Answering does not close the dialog by itself; it stands until the program reports
 * the request closed or sends another. Sharing and recording use the same form but differ in
 * words, in the button that has the keyboard first, and in how soon an answer counts.
 */
import { useEffect, useState } from 'preact/hooks';
import type {
  DisplayMediaPickerRequest,
  DisplayMediaSource,
} from '../../../../src/shared/contracts/display-media-picker.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { Modal } from '../desk/question.tsx';
import { texts } from '../words.ts';

type Picker = PageBridge['displayMediaPicker'];

/** Asks what a page may see of the screen: one from outside, or this one to record it. */
export function ScreenPicker({ picker }: { readonly picker: Picker }) {
  const [request, setRequest] = useState<DisplayMediaPickerRequest | null>(null);
  // The arrow passes on what onRequest returns, so that Preact can run it as the cleanup when the
  // picker changes or the component goes.
  useEffect(() => picker.onRequest(setRequest), [picker]);
  // The ids are compared because a late word about an earlier request must not take away the one
  // now on show.
  useEffect(
    () => picker.onClosed(id => setRequest(asked => (asked?.requestId === id ? null : asked))),
    [picker],
  );
  // The key makes each request a new Choice, so the selection, the sound and the time of showing
  // do not carry over from the one before.
  return request && <Choice key={request.requestId} request={request} resolve={picker.resolve} />;
}

/** A site may have chosen the moment: what comes sooner was meant for what lay there before. */
const SOONEST_ANSWER_MS = 500;

interface ChoiceProps {
  readonly request: DisplayMediaPickerRequest;
  readonly resolve: Picker['resolve'];
}

/** It goes when the program says so, which it does after every answer too. */
function Choice({ request, resolve }: ChoiceProps) {
  const { requestId, sources, systemAudioAvailable, purpose } = request;
  // Any other purpose is treated as a recording.
  const isMeeting = purpose === 'screen_share';
  // The first source is chosen beforehand. With no sources this is null, the same value that
  // cancelling sends.
  const [chosen, choose] = useState(sources[0]?.id ?? null);
  const [includeSystemAudio, includeSound] = useState(false);
  const [isSilent, setSilent] = useState(false);
  // Passed as a function, the clock is read at the first drawing alone; later drawings do not move
  // the moment.
  const [shownAt] = useState(systemClock.elapsed);
  useEffect(() => {
    const hears = ({ kind }: MediaDeviceInfo) => kind === 'audioinput';
    // Until the devices are listed a microphone is assumed, so the warning does not flash up and
    // vanish.
    void navigator.mediaDevices.enumerateDevices().then(all => setSilent(!all.some(hears)));
  }, []);
  const cancel = () => void resolve(requestId, null);
  return (
    <Modal
      title={isMeeting ? texts.shareScreenQuestion : texts.recordScreenQuestion}
      dismiss={cancel}
    >
      <form
        class="screen-picker"
        onSubmit={event => {
          event.preventDefault();
          // For sharing, a press 320 ms after the dialog appeared is ignored and the dialog stays;
          // from 500 ms on it counts. Cancelling is not held back, and neither is a recording.
          if (isMeeting && systemClock.elapsed() - shownAt < SOONEST_ANSWER_MS) return;
          void resolve(requestId, chosen, { includeSystemAudio });
        }}
      >
        <div class="screens">
          {sources.map(source => (
            <Screen
              key={source.id}
              source={source}
              isOnly={sources.length === 1}
              isChosen={source.id === chosen}
              choose={() => choose(source.id)}
            />
          ))}
        </div>
        <p>{isMeeting ? texts.allIsSeen : texts.allIsRecorded}</p>
        {!isMeeting && isSilent && <p>{texts.noMicrophone}</p>}
        {systemAudioAvailable && (
          <label>
            <input
              type="checkbox"
              checked={includeSystemAudio}
              onChange={({ currentTarget }) => includeSound(currentTarget.checked)}
            />
            {texts.shareSound}
          </label>
        )}
        <div class="buttons">
          {/* Whoever records has just asked for it themselves. */}
          <button type="submit" class="primary" autofocus={!isMeeting}>
            {isMeeting ? texts.shareScreen : texts.record}
          </button>
          <button type="button" class="plain" autofocus={isMeeting} onClick={cancel}>
            {texts.cancel}
          </button>
        </div>
      </form>
    </Modal>
  );
}

interface ScreenProps {
  readonly source: DisplayMediaSource;
  readonly isOnly: boolean;
  readonly isChosen: boolean;
  readonly choose: () => void;
}

function Screen({ source: { name, thumbnailDataUrl }, isOnly, isChosen, choose }: ScreenProps) {
  // An empty thumbnail gives false, which draws nothing in the label below and lets a sole source
  // fall back to its name.
  const picture = thumbnailDataUrl !== '' && <img src={thumbnailDataUrl} alt={name} />;
  // A sole source needs no radio button, since Choice has already chosen it.
  if (isOnly) return picture || name;
  return (
    <label>
      <input type="radio" name="screen" checked={isChosen} onChange={choose} />
      <span>
        <bdi>{name}</bdi>
      </span>
      {picture}
    </label>
  );
}
