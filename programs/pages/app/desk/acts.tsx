import type { MenuEntry } from './menu.tsx';

interface ActsProps {
  readonly acts: readonly MenuEntry[];
  readonly look: 'plain' | 'link';
}

/** A button for each thing that can be done. */
export function Acts({ acts, look }: ActsProps) {
  return (
    <>
      {acts.map(({ name, act }) => (
        <button key={name} type="button" class={look} onClick={act}>
          {name}
        </button>
      ))}
    </>
  );
}
