import type { Texts } from './parcels.ts';
import { inPieces } from './pieces.ts';

/** So many letters are the work of a few milliseconds. */
const LETTERS_IN_A_TURN = 2 * 1024 * 1024;

interface SpeakerPorts {
  readonly say: (piece: string) => void;
  /** Resolves once the other side has heard all that was said; rejects when it never will. */
  readonly heard: () => Promise<unknown>;
}

/** Says everything in its order: a little at once, and much in turns with all that is to be done. */
export function speaker({ say, heard }: SpeakerPorts): (texts: Texts) => void {
  const unsaid: Iterator<string>[] = [];
  let isWaiting = false;

  function goOn() {
    for (let letters = 0; letters < LETTERS_IN_A_TURN; ) {
      const next = unsaid[0]?.next();
      if (next === undefined) return;
      if (next.done) {
        unsaid.shift();
      } else {
        say(next.value);
        letters += next.value.length;
      }
    }
    isWaiting = true;
    heard()
      .catch(() => {
        unsaid.length = 0;
      })
      .then(() => {
        isWaiting = false;
        goOn();
      });
  }

  return texts => {
    unsaid.push(pieces(texts));
    if (!isWaiting) goOn();
  };
}

function* pieces(next: Texts): Generator<string> {
  for (let text = next(); text !== null; text = next()) yield* inPieces(text);
}
