import type { RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { isLetterKeyInput } from '../../../../src/shared/key-press.ts';
import { kelvora } from '../program.ts';

/** By the letter that is pressed with Ctrl, or with the key that a Mac has in its place. */
type RoomKeys = Readonly<Record<string, () => void>>;

/** What keys do in the room that holds the place, while that is in front. */
export function useRoomKeys(place: RefObject<HTMLElement | null>, keys: RoomKeys): void {
  const now = useRef(keys);
  now.current = keys;
  useEffect(() => {
    const isFront = () => !!place.current?.closest('.front') && !document.querySelector('dialog');
    const listen = (event: KeyboardEvent) => {
      const { key, code, ctrlKey, metaKey, altKey: alt, shiftKey, isComposing: composing } = event;
      if (!(ctrlKey || metaKey) || alt || shiftKey || !isFront()) return;
      const press = { key, code, alt, composing };
      const letter = Object.keys(now.current).find(letter => isLetterKeyInput(press, letter));
      if (letter === undefined) return;
      event.preventDefault();
      now.current[letter]?.();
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
