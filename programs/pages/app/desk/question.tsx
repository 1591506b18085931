import type { ComponentChildren, TargetedPointerEvent } from 'preact';
import { useId, useLayoutEffect, useRef } from 'preact/hooks';
import { serialQueue } from '../../../../src/shared/queues.ts';
import { settledStep, systemClock } from '../../../../src/shared/timers.ts';
import { isMainWindow, kelvoraLocal } from '../program.ts';
import { shownValue } from '../shown-value.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import { useCover } from './covers.ts';
import { walk } from './onwards.ts';
import { run } from './run-call.ts';

export interface Question<Answer extends string> {
  readonly message: string;
  /** In the order of their buttons. */
  readonly answers: Readonly<Record<Answer, string>>;
  /** Which button stands out and has the focus; else the first. */
  readonly main?: NoInfer<Answer>;
  /** What Escape says, and also the program when it no longer wants to know. */
  readonly escape: NoInfer<Answer>;
  /** A press beside it says the same. */
  readonly isLight?: boolean;
  /** Answers by itself when the person need not be asked any more. */
  readonly otherwise?: Promise<NoInfer<Answer>>;
}

interface Asked {
  readonly question: Question<string>;
  readonly answer: (answer: string) => void;
}

const questions = serialQueue();
const asked = shownValue<Asked | null>(null);

/** Asks the person, after all that was asked before. */
export function ask<Answer extends string>(question: Question<Answer>): Promise<Answer> {
  return questions.run(
    () =>
      new Promise<Answer>(resolve => {
        const answer = (given: string) => {
          if (asked.now()?.answer !== answer) return;
          asked.become(null);
          resolve(given as Answer);
        };
        asked.become({ question, answer });
        void question.otherwise?.then(answer);
      }),
  );
}

/** Tells what the person asked for and must know: it stays until they have seen it. */
export async function inform(message: string): Promise<void> {
  await pauseInTyping();
  await ask({ message, answers: { seen: texts.close }, escape: 'seen' });
}

const PAUSE_MS = 700;

/** Else what they are writing would end in a box that they have not seen yet, and close it. */
function pauseInTyping(): Promise<void> {
  return new Promise(resolve => {
    const over = new AbortController();
    const pause = settledStep(systemClock, PAUSE_MS, () => {
      over.abort();
      resolve();
    });
    pause.later();
    const heard = { capture: true, signal: over.signal };
    addEventListener('keydown', () => pause.later(), heard);
  });
}

export function withdrawQuestion(): void {
  const open = asked.now();
  open?.answer(open.question.escape);
}

/** Where questions are seen; once on the page. */
export function Questions() {
  useChanges(asked.onChange);
  const open = asked.now();
  return open && <Dialog key={open.question.message} asked={open} />;
}

function Dialog({ asked: { question, answer } }: { readonly asked: Asked }) {
  const { message, answers, main = Object.keys(answers)[0] } = question;
  return (
    <Modal title={message} dismiss={() => answer(question.escape)} isLight={question.isLight}>
      <div class="buttons">
        {Object.entries(answers).map(([name, words]) => (
          <button
            key={name}
            type="button"
            class={name === main ? 'primary' : 'plain'}
            autofocus={name === main}
            onKeyDown={event => walk(event)}
            onClick={() => answer(name)}
          >
            {words}
          </button>
        ))}
      </div>
    </Modal>
  );
}

interface ModalProps {
  readonly title: string;
  /** The person pressed Escape. */
  readonly dismiss: () => void;
  /** It asks nothing: a press beside it dismisses it too. */
  readonly isLight?: boolean | undefined;
  readonly children: ComponentChildren;
}

/** The keys of the page belong to it as long as it stands. */
export const isModalOpen = () => document.querySelector('dialog') !== null;

/** Nothing else of the page can be used while it stands. */
export function Modal({ title, dismiss, isLight = false, children }: ModalProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const heading = useId();
  useCover();
  useLayoutEffect(() => {
    const shown = dialog.current;
    shown?.showModal();
    return () => {
      // One that is only taken away does not give the keyboard back.
      shown?.close();
      ignoreSecondPress();
    };
  }, []);
  return (
    <dialog
      ref={dialog}
      aria-labelledby={heading}
      onCancel={event => {
        event.preventDefault();
        dismiss();
      }}
      // Only as the press ends: what lies below would take the rest of it.
      onPointerDown={press => {
        if (!isLight || !isBeside(press)) return;
        press.currentTarget.addEventListener('pointerup', dismiss, { once: true });
      }}
    >
      <h2 id={heading}>{title}</h2>
      {children}
      <Lock />
    </dialog>
  );
}

/** Whoever has to leave need not answer first: it stands where the menu is out of reach. */
function Lock() {
  if (!kelvoraLocal || !isMainWindow) return null;
  const { lock } = kelvoraLocal;
  return (
    <button type="button" class="lock" onClick={() => void run(lock)}>
      {texts.menuLockNow}
    </button>
  );
}

/** What lies around a dialog belongs to it. */
function isBeside({ target, currentTarget, clientX, clientY }: TargetedPointerEvent<HTMLElement>) {
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect();
  const isWithin = clientX > left && clientX < right && clientY > top && clientY < bottom;
  return target === currentTarget && !isWithin;
}

const SECOND_PRESS_MS = 500;

/** Who presses Enter twice has answered, and means no button that has the keyboard again. */
function ignoreSecondPress() {
  const over = new AbortController();
  const ignore = (event: KeyboardEvent) => {
    const isPress = event.key === 'Enter' || event.key === ' ';
    if (isPress && event.target instanceof HTMLButtonElement) event.preventDefault();
  };
  addEventListener('keydown', ignore, { capture: true, signal: over.signal });
  systemClock.after(SECOND_PRESS_MS, () => over.abort());
}
