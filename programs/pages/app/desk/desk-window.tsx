import {
  type ComponentChildren,
  createContext,
  type TargetedPointerEvent,
  type VNode,
} from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { texts } from '../words.ts';
import type { Desk, DeskWindow, Frame } from './desk.ts';
import { Tool } from './tool.tsx';

interface DeskWindowProps {
  readonly desk: Desk;
  readonly window: DeskWindow;
  readonly title: string;
  /** In the title's place. */
  readonly heading?: VNode;
  /** For a window that does not just close. */
  readonly close?: () => unknown;
  /** Stands in its bar before the buttons. */
  readonly acts: VNode | null;
  readonly children: ComponentChildren;
}

/** Whether the room that asks is where the person goes on. */
export const InFront = createContext(false);

/** The frame of a window that the page draws inside itself: the person moves it by its bar. */
export function DeskWindowFrame({
  desk,
  window,
  title,
  acts,
  children,
  ...props
}: DeskWindowProps) {
  const { id, room, frame, fill, level } = window;
  const { close = () => desk.close(id), heading } = props;
  const isWhole = fill === 'whole';
  const isFront = desk.front()?.id === id;
  const toggle = () => desk.fill(id, isWhole ? null : 'whole');
  const bringToFront = () => desk.bringToFront(id);
  const move = (next: Frame) => desk.move(id, next);
  const section = useRef<HTMLElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const lastInHand = useRef<HTMLElement | null>(null);
  // The keyboard goes on in the window that the person has opened, where it was, or in the field that
  // its room marks as the first.
  useLayoutEffect(() => {
    const active = document.activeElement;
    const isHere = active !== section.current && section.current?.contains(active);
    if (!isFront || isHere) return;
    const last = lastInHand.current;
    const first = content.current?.querySelector<HTMLElement>('[data-first]');
    const next = last?.isConnected ? last : (first ?? section.current);
    next?.focus({ preventScroll: true });
  }, [isFront, level]);
  return (
    <section
      ref={section}
      tabIndex={-1}
      // The keyboard goes through what can be seen.
      inert={desk.isCovered(window)}
      class={`desk-window ${room} ${fill ?? 'free'} ${isFront ? 'front' : ''}`}
      aria-label={title}
      style={{
        '--left': `${frame.left}px`,
        '--top': `${frame.top}px`,
        '--width': `${frame.width}px`,
        '--height': `${frame.height}px`,
        zIndex: level,
      }}
      onPointerDownCapture={bringToFront}
      onFocusIn={() => {
        // By now the room may have led the keyboard on from where it came.
        const { activeElement } = document;
        const isInContent = content.current?.contains(activeElement);
        if (isInContent && activeElement instanceof HTMLElement) lastInHand.current = activeElement;
        // The person is through with what they had in hand.
        if (activeElement === section.current) lastInHand.current = null;
        bringToFront();
      }}
    >
      <div
        class="bar"
        role="toolbar"
        aria-label={title}
        onPointerDown={press =>
          drag(press, fill ? belowHand(frame, press) : drawn(frame, section.current), moved, move)
        }
        // Who presses a button twice, as to close two tabs, means nothing else.
        onDblClick={({ target }) => isOnButton(target) || toggle()}
      >
        {heading ?? (
          <h1 class={title === texts[room] ? 'room-name' : ''}>
            <bdi>{title}</bdi>
          </h1>
        )}
        {acts}
        <Tool
          class="whole-toggle"
          name={isWhole ? texts.smaller : texts.fillDesk}
          act={toggle}
          drawn={isWhole ? 'M1.5 4.5h6v6h-6zM4.5 4.5v-3h6v6h-3' : 'M2 2h8v8h-8z'}
          size={12}
        />
        <Tool name={texts.close} act={() => void close()} drawn="M2.5 2.5l7 7m0-7l-7 7" size={12} />
      </div>
      <div ref={content} class="content">
        <InFront.Provider value={isFront}>{children}</InFront.Provider>
      </div>
      {fill === null && (
        <div
          class="corner"
          onPointerDown={press => drag(press, drawn(frame, section.current), resized, move)}
        />
      )}
    </section>
  );
}

/** A hand that only presses moves the pointer as far as this. */
export const STILL = 4;
const LEAST = { width: 280, height: 200 };

/** One that filled the desk grows smaller around the hand that moves it. */
function belowHand(frame: Frame, { clientX }: PointerEvent): Frame {
  return { ...frame, left: clientX - frame.width / 2, top: 0 };
}

/** A smaller desk has it stand elsewhere. */
function drawn(frame: Frame, window: HTMLElement | null): Frame {
  return window ? { ...frame, left: window.offsetLeft, top: window.offsetTop } : frame;
}

function moved({ left, top, ...size }: Frame, x: number, y: number): Frame {
  return { left: left + x, top: Math.max(0, top + y), ...size };
}

function resized({ width, height, ...place }: Frame, x: number, y: number): Frame {
  return {
    ...place,
    width: Math.max(LEAST.width, width + x),
    height: Math.max(LEAST.height, height + y),
  };
}

export const isOnButton = (target: EventTarget | null) =>
  target instanceof Element && target.closest('button') !== null;

/** Follows the pointer from a press on the element until it is let go. */
function drag(
  press: TargetedPointerEvent<HTMLElement>,
  from: Frame,
  changed: (from: Frame, x: number, y: number) => Frame,
  place: (frame: Frame) => void,
) {
  const { currentTarget: handle, target, pointerId, clientX, clientY } = press;
  if (isOnButton(target)) return;
  // The person goes on typing where they were.
  handle.addEventListener('mousedown', event => event.preventDefault(), { once: true });
  if (press.button !== 0) return;
  handle.setPointerCapture(pointerId);
  let isDragging = false;
  const follow = (event: PointerEvent) => {
    const [x, y] = [event.clientX - clientX, event.clientY - clientY];
    isDragging ||= Math.hypot(x, y) > STILL;
    if (isDragging) place(changed(from, x, y));
  };
  const end = new AbortController();
  handle.addEventListener('pointermove', follow, { signal: end.signal });
  handle.addEventListener('lostpointercapture', () => end.abort(), { signal: end.signal });
}
