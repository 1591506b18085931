import type { RefObject } from 'preact';
import { useLayoutEffect } from 'preact/hooks';

/**
 * A button that is gone, or out of use for a moment, takes the keyboard along: with every new state it
 * goes on here, while the room is in front.
 */
export function useKeptKeyboard(place: RefObject<HTMLElement | null>, state: unknown): void {
  useLayoutEffect(() => {
    const isLost = document.activeElement === document.body;
    if (isLost && place.current?.closest('.front')) place.current.focus();
  }, [state]);
}
