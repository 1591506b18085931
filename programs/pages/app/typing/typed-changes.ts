import { type Guarded, listOf, record, text, whole } from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { changeOf } from '../../../shared/list-changes.ts';

const isText = text(Number.POSITIVE_INFINITY, { least: 0 });
const isChange = record({ at: whole(0), removed: isText, inserted: isText });
/** In a text, some of it was replaced. */
export type Change = Guarded<typeof isChange>;

/** As its last step left it, with the steps that lead back and on from there. */
export const isTypedText = record({
  text: isText,
  done: listOf(isChange),
  undone: listOf(isChange),
});
type TypedText = Guarded<typeof isTypedText>;

export type TypedChanges = ReturnType<typeof typedChanges>;

/** Whoever pauses for so long takes back what came before by itself. */
const PAUSE_MS = 1_000;
const MOST_STEPS = 200;

/** What was typed in one field, in the steps in which the person takes it back. */
export function typedChanges(
  { elapsed }: Pick<Clock, 'elapsed'>,
  earlier: TypedText = { text: '', done: [], undone: [] },
) {
  let { text, done, undone } = earlier;
  let typedAt = Number.NEGATIVE_INFINITY;

  /** Null also when somebody else has changed the text since: nothing stands where it stood. */
  function takeLast(steps: readonly Change[], now: string): Change | null {
    return now === text ? (steps.at(-1) ?? null) : null;
  }

  function become(change: Change): Change {
    text = replaced(text, change);
    typedAt = Number.NEGATIVE_INFINITY;
    return change;
  }

  /** What was taken back comes again by further undos, also once the person has gone on typing. */
  function takenBack(): readonly Change[] {
    const steps = [...undone].reverse();
    const change = difference(steps.reduce(replaced, text), text);
    return change ? [...steps, change] : [];
  }

  return Object.freeze({
    now: (): TypedText => ({ text, done, undone }),
    /** A whole step is never joined with others, as a paste. */
    typed(before: string, after: string, { isWhole = false, caret = after.length } = {}) {
      const change = difference(before, after, caret);
      if (change === null) return;
      done = before === text ? [...done, ...takenBack()] : [];
      const last = done.at(-1);
      const goesOn = !isWhole && elapsed() - typedAt < PAUSE_MS;
      const joined = last && goesOn ? join(last, change) : null;
      done = [...(joined ? done.slice(0, -1) : done), joined ?? change].slice(-MOST_STEPS);
      undone = [];
      text = after;
      typedAt = isWhole ? Number.NEGATIVE_INFINITY : elapsed();
    },
    /** The change that takes the last step back; null: there is none. */
    undo(now: string): Change | null {
      const last = takeLast(done, now);
      if (last === null) return null;
      done = done.slice(0, -1);
      undone = [...undone, last];
      return become({ at: last.at, removed: last.inserted, inserted: last.removed });
    },
    redo(now: string): Change | null {
      const next = takeLast(undone, now);
      if (next === null) return null;
      undone = undone.slice(0, -1);
      done = [...done, next];
      return become(next);
    },
  });
}

function replaced(text: string, { at, removed, inserted }: Change): string {
  return text.slice(0, at) + inserted + text.slice(at + removed.length);
}

/** Between lines that begin alike it may have happened in several places: the caret tells in which. */
function difference(before: string, after: string, caret = after.length): Change | null {
  if (before === after) return null;
  const { at: last, gone, come } = changeOf(before, after);
  const [text, length] = gone === 0 ? [after, come.length] : [before, gone];
  let at = last;
  if (gone === 0 || come === '')
    while (at > 0 && at + come.length > caret && text[at - 1] === text[at - 1 + length]) at -= 1;
  return { at, removed: before.slice(at, at + gone), inserted: after.slice(at, at + come.length) };
}

/** Null: the second began somewhere else, or on a new line. */
function join(first: Change, second: Change): Change | null {
  const { at, removed, inserted } = second;
  const from = at - first.at;
  const to = from + removed.length;
  if (from >= 0 && to <= first.inserted.length) {
    if (first.inserted.endsWith('\n')) return null;
    const joined = first.inserted.slice(0, from) + inserted + first.inserted.slice(to);
    return { ...first, inserted: joined };
  }
  // One letter after the other, backwards.
  const goesBack = to === 0 && first.inserted === '' && inserted === '';
  return goesBack ? { at, removed: removed + first.removed, inserted } : null;
}
