import type { RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { systemClock } from '../../../../src/shared/timers.ts';
import { isModalOpen } from '../desk/question.tsx';
import { momentInName, texts } from '../words.ts';

/** A picture that was copied elsewhere, as of the screen, comes where the room is in front. */
export function usePastedPictures(
  room: RefObject<HTMLElement | null>,
  take: (files: readonly File[]) => void,
): void {
  const now = useRef(take);
  now.current = take;
  useEffect(() => {
    const hear = (event: ClipboardEvent) => {
      const pictures = Array.from(event.clipboardData?.files ?? []);
      if (pictures.length === 0 || !room.current?.closest('.front') || isModalOpen()) return;
      event.preventDefault();
      now.current(pictures.map(named));
    };
    addEventListener('paste', hear);
    return () => removeEventListener('paste', hear);
  }, []);
}

/** The engine calls each of them "image". */
function named(picture: File): File {
  const ending = picture.name.replace(/^.*\./, '');
  const name = `${texts.picture} ${momentInName(systemClock.now())}.${ending}`;
  return new File([picture], name, { type: picture.type });
}
