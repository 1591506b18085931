import type { RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { kelvora } from '../program.ts';
import { isCommand } from '../typing/pressed.ts';
import { isModalOpen } from './question.tsx';

/** By the letter that is pressed with Ctrl, or with the key that a Mac has in its place. */
type RoomKeys = Readonly<Record<string, () => void>>;

/** What keys do in the room that holds the place, while that is in front. */
export function useRoomKeys(place: RefObject<HTMLElement | null>, keys: RoomKeys): void {
  const now = useRef(keys);
  now.current = keys;
  useEffect(() => {
    const isFront = () => !!place.current?.closest('.front') && !isModalOpen();
    const listen = (event: KeyboardEvent) => {
      const letter = Object.keys(now.current).find(letter => isCommand(event, letter));
      if (letter === undefined || !isFront()) return;
      event.preventDefault();
      // A key that is held for long, as to take back all that was typed, asks for nothing more.
      if (!event.repeat) now.current[letter]?.();
    };
    addEventListener('keydown', listen);
    // The program keeps one of the keys that print for itself, and tells of it.
    const forget = kelvora?.onShortcut(name => name === 'print' && isFront() && now.current.p?.());
    return () => {
      removeEventListener('keydown', listen);
      forget?.();
    };
  }, []);
}
