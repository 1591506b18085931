import type { MenuEntry } from './menu.tsx';

interface ActProps extends Omit<MenuEntry, 'id' | 'act'> {
  readonly act: (press: MouseEvent) => unknown;
  readonly look?: 'plain' | 'primary' | 'danger' | 'link' | 'title-act' | 'title-act lamp';
  readonly isOff?: boolean;
}

/** A button that says what it does. */
export function Act({ name, act, look = 'plain', isOff = false }: ActProps) {
  return (
    <button type="button" class={look} disabled={isOff} onClick={act}>
      {name}
    </button>
  );
}

interface ActsProps {
  readonly acts: readonly MenuEntry[];
  readonly look: 'plain' | 'link';
}

/** One for each thing that can be done. */
export function Acts({ acts, look }: ActsProps) {
  return acts.map(({ name, act }) => <Act key={name} {...{ name, look }} act={firstPress(act)} />);
}

/** The second press of a double click does nothing: the button may by then take back what the first began. */
export const firstPress = (act: () => unknown) => (press: MouseEvent) => press.detail < 2 && act();
