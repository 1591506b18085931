/*
 * Opens a window that looks for words in notes and files while the person types. A key or
 * `openFind` sets one shared value, and `FindWindow` shows `Finding` as long as it is true. Each
 * change of the words starts a delayed search, whose answer is kept together with the words it
 * belongs to, so that Enter, the arrow keys and the pointer act on a list whose age is known.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { Icon } from '../../../../src/shared/icon.tsx';
import { settledStep, systemClock } from '../../../../src/shared/timers.ts';
import { DRAWN } from '../desk/drawn-rooms.ts';
import { isModalOpen, Modal } from '../desk/question.tsx';
import { FileName } from '../files/file-name.tsx';
import { shownValue } from '../shown-value.ts';
import { ownDirection } from '../typing/lines-side.ts';
import { isCommand } from '../typing/pressed.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import { type FindPorts, type Found, type FoundPlaces, find, type ShownLine } from './found.ts';

const isOpen = shownValue(false);
export const openFind = () => isOpen.become(true);

/** The browser looks for a text in its page with the first of these keys. */
export function followFindKeys({ front }: FindPorts['desk']): void {
  // The listener is never removed, so this is to be called once per page. In the room `browser`
  // the first key is left alone, and the second works there too.
  addEventListener('keydown', event => {
    const isHere = isCommand(event, 'f') && front()?.room !== 'browser';
    const isFind = isHere || isCommand(event, 'g', { shift: true });
    if (!isFind || event.defaultPrevented || isModalOpen()) return;
    event.preventDefault();
    openFind();
  });
}

/** One field that finds in notes and files. */
export function FindWindow(ports: FindPorts) {
  useChanges(isOpen.onChange);
  // `Finding` is mounted anew at each opening, so it starts with an empty field and no old answer.
  return isOpen.now() && <Finding {...ports} />;
}

interface Answer extends FoundPlaces {
  /** The words that were looked for. */
  readonly to: string;
}

const TITLES = { notes: texts.findInNotes, files: texts.findInFiles };
/** Whoever types on does not want an answer yet. */
const PAUSE_MS = 150;
/** The workspace is away for a moment. */
const RETRY_MS = 2_000;

function Finding(ports: FindPorts) {
  const [words, setWords] = useState('');
  const [answer, setAnswer] = useState<Answer>({ to: '', found: [], more: false });
  const [chosen, setChosen] = useState(0);
  /** Enter came before the answer. */
  const [isEntered, setEntered] = useState(false);
  const { found } = answer;
  // While the person types on, the old list stays visible but counts as unanswered, so Enter
  // doesn't open a result for earlier words.
  const isAnswered = answer.to === words;
  useChanges(ports.files.onChange);
  /** Right after an unlock they are still to come. */
  const areFilesKnown = ports.files.all() !== null;
  useEffect(() => {
    // Belongs to this run of the effect. A search that ends after the words have changed finds it
    // false, and neither replaces the newer answer nor plans another try.
    let isCurrent = true;
    const look = async () => {
      const places = await find(words, ports).catch(() => null);
      if (!isCurrent) return;
      // A failed search leaves the last answer in place and tries the same words again, until it
      // succeeds or the effect is cleaned up.
      if (!places) return looking.later(RETRY_MS);
      setAnswer({ to: words, ...places });
      setChosen(0);
    };
    const looking = settledStep(systemClock, PAUSE_MS, look);
    looking.later();
    return () => {
      isCurrent = false;
      looking.cancel();
    };
  }, [words, areFilesKnown]);
  // Opens the first result once the awaited answer is there. If nothing was found, the wish stays,
  // so a later answer to the same words, such as when the files become known, still opens its
  // first result. Typing withdraws it.
  useEffect(() => {
    if (isEntered && isAnswered) open(found[0]);
  }, [isEntered, isAnswered, found]);
  const { only } = ports;
  const title = only ? TITLES[only] : texts.findInAll;
  const close = () => isOpen.become(false);
  const open = (one: Found | undefined) => {
    if (!one) return;
    close();
    // Only then the keyboard has left this window.
    systemClock.after(0, one.open);
  };
  const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };
  return (
    <Modal title={title} dismiss={close} isLight>
      <form
        class="finding"
        onSubmit={event => {
          event.preventDefault();
          if (isAnswered && found.length > 0) open(found[chosen]);
          else setEntered(true);
        }}
      >
        <input
          type="search"
          class="typed"
          {...ownDirection(words)}
          autofocus
          maxLength={200}
          aria-label={title}
          value={words}
          onInput={({ currentTarget }) => {
            setWords(currentTarget.value);
            setEntered(false);
          }}
          onKeyDown={event => {
            // The browser would only empty the field.
            if (event.key === 'Escape') return close();
            const step = steps[event.key];
            if (step === undefined) return;
            event.preventDefault();
            // Stops at both ends: with 4 results, going down from 3 gives 4, which is cut to 3.
            // With no results it becomes -1, which marks nothing, and the next answer sets it back
            // to 0.
            setChosen(Math.min(Math.max(chosen + step, 0), found.length - 1));
          }}
        />
        <div class="found">
          <ul>
            {found.map((one, place) => (
              <li key={`${one.room} ${one.id}`}>
                <button
                  type="button"
                  aria-current={place === chosen}
                  ref={button => {
                    if (place === chosen) button?.scrollIntoView({ block: 'nearest' });
                  }}
                  onPointerMove={() => setChosen(place)}
                  onClick={() => open(one)}
                >
                  <Icon drawn={DRAWN[one.room]} size={16} />
                  {one.lines?.map((line, at) => <Line key={at} {...line} />) ?? (
                    <FileName name={one.text} />
                  )}
                </button>
              </li>
            ))}
          </ul>
          {areFilesKnown && answer.to.trim() !== '' && (found.length === 0 || answer.more) && (
            <p role="status">{answer.more ? texts.foundMore : texts.foundNothing}</p>
          )}
        </div>
      </form>
    </Modal>
  );
}

function Line({ words, direction }: ShownLine) {
  const line = useRef<HTMLElement>(null);
  // Measures before the browser paints, so the mark doesn't appear late. Text must overflow by
  // more than 2 pixels: at a height of 20, a content height of 22 doesn't count, but 23 does.
  useLayoutEffect(() => {
    const { clientHeight = 0, scrollHeight = 0 } = line.current ?? {};
    line.current?.classList.toggle('goes-on', scrollHeight > clientHeight + 2);
  }, [words]);
  return (
    <bdi ref={line} dir={direction}>
      {words}
    </bdi>
  );
}
