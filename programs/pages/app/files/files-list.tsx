import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { isCommand } from '../typing/pressed.ts';
import type { Copies } from './copies.ts';
import { fileActs, removeFiles } from './file-acts.ts';
import { FileRow } from './file-row.tsx';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { useRowsInSight } from './rows-in-sight.ts';

interface FilesListProps {
  readonly all: readonly KeptFile[];
  readonly files: KeptFiles;
  readonly copies: Copies | undefined;
  readonly chosen: ReadonlySet<string>;
  readonly choose: (files: readonly KeptFile[], isChosen: boolean) => void;
  readonly show: (id: string) => void;
  /** That of the file which was shown last. */
  readonly last: string | null;
}

/** Any number of files, gone through by the keyboard as by the hand. */
export function FilesList({ all, files, copies, chosen, choose, show, last }: FilesListProps) {
  const list = useRef<HTMLUListElement>(null);
  const [current, setCurrent] = useState(last);
  const { first, end, height, seen } = useRowsInSight(list, all.length);
  const place = useRef(0);
  const found = all.findIndex(({ id }) => id === current);
  // Where one was deleted, the next one stands in its place.
  const at = found < 0 ? Math.min(place.current, all.length - 1) : found;
  place.current = at;
  // Whoever comes back from a file, or walks on, finds its row in sight. Where the list comes later than
  // its room, that has kept the keyboard for it.
  const [wanted, setWanted] = useState(
    () => last !== null || document.activeElement?.matches('.desk-window.files') === true,
  );
  useLayoutEffect(() => {
    if (!wanted || height === 0 || at < 0) return;
    const row = list.current?.querySelector<HTMLElement>(`[data-at="${at}"]`);
    if (row) {
      row.focus({ preventScroll: true });
      row.scrollIntoView({ block: 'nearest' });
      setWanted(false);
    } else scrollTo(list.current, at * height);
  });

  // A row that goes, or goes out of sight, would take the keyboard along.
  const hadKeyboard = useRef(false);
  useLayoutEffect(() => {
    if (!hadKeyboard.current || document.activeElement !== document.body) return;
    const next = list.current?.querySelector<HTMLElement>(`[data-at="${at}"]`);
    (next ?? list.current)?.focus({ preventScroll: true });
  });

  const lastTicked = useRef('');
  /** With Shift so are all from the last one on. */
  const tick = (file: KeptFile, withShift: boolean) => {
    const places = [file.id, lastTicked.current].map(id => all.findIndex(one => one.id === id));
    const [first = 0, end = first] = places.filter(at => at >= 0).sort((one, two) => one - two);
    lastTicked.current = file.id;
    choose(withShift ? all.slice(first, end + 1) : [file], !chosen.has(file.id));
  };

  /** Whoever acts on one of those that are ticked means them all. */
  const meant = (file: KeptFile) =>
    chosen.has(file.id) ? all.filter(({ id }) => chosen.has(id)) : [file];

  const walk = (event: KeyboardEvent) => {
    const { key, target } = event;
    // After a click on it the keyboard is in the box of a row, which takes the space alone.
    const isBox = target instanceof HTMLInputElement && key !== ' ';
    const isRow = target instanceof HTMLLIElement || isBox;
    if (event.defaultPrevented || !(isRow || target === list.current)) return;
    const file = isRow ? all[at] : undefined;
    const steps: Readonly<Record<string, number>> = {
      ArrowDown: at + 1,
      ArrowUp: at - 1,
      PageDown: at + seen,
      PageUp: at - seen,
      Home: 0,
      End: all.length - 1,
    };
    const to = steps[key];
    if (to !== undefined) {
      setCurrent(all[Math.min(Math.max(to, 0), all.length - 1)]?.id ?? null);
      setWanted(true);
    } else if (!file) return;
    else if (key === 'Enter') fileActs(file, { files, copies, show })[0]?.act();
    else if (key === ' ') tick(file, event.shiftKey);
    else if (isCommand(event, 'a')) choose(all, !all.every(({ id }) => chosen.has(id)));
    else if (key === 'Delete') void removeFiles(meant(file), files);
    else return;
    event.preventDefault();
  };

  const drawn = all.slice(first, end);
  // One of them can always be reached.
  const reached = at >= first && at < end ? at : first;
  return (
    <ul
      ref={list}
      class="rows kept-files"
      style={{
        paddingBlockStart: `${first * height}px`,
        paddingBlockEnd: `${Math.max(0, all.length - end) * height}px`,
      }}
      tabIndex={-1}
      onFocusIn={() => {
        hadKeyboard.current = true;
      }}
      onFocusOut={({ relatedTarget }) => {
        // It goes nowhere where its row is taken away.
        if (relatedTarget) hadKeyboard.current = false;
      }}
      onKeyDown={walk}
    >
      {drawn.map((file, place) => (
        <FileRow
          key={file.id}
          {...{ file, files, copies }}
          at={first + place}
          count={all.length}
          isChosen={chosen.has(file.id)}
          isReached={first + place === reached}
          choose={withShift => tick(file, withShift)}
          show={show}
          reach={() => setCurrent(file.id)}
        />
      ))}
    </ul>
  );
}

function scrollTo(list: HTMLElement | null, offset: number) {
  const frame = list?.closest('.content');
  if (!list || !frame) return;
  const above = list.getBoundingClientRect().top - frame.getBoundingClientRect().top;
  frame.scrollTop += above + offset - frame.clientHeight / 2;
}
