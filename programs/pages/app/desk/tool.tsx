import { Icon } from '../../../../src/shared/icon.tsx';

/** What tools of several rooms have in common. */
export const SIGNS = Object.freeze({
  cross: 'M4 4l8 8m0-8l-8 8',
  up: 'M3 10l5-5 5 5',
  down: 'M3 6l5 5 5-5',
});

interface ToolProps {
  readonly name: string;
  readonly act: () => void;
  readonly drawn: string;
  readonly isOff?: boolean;
  /** It points the other way where one reads from right to left. */
  readonly turns?: boolean;
}

export function Tool({ name, act, drawn, isOff = false, turns = false }: ToolProps) {
  return (
    <button
      type="button"
      class={turns ? 'turns' : undefined}
      title={name}
      aria-label={name}
      disabled={isOff}
      onClick={act}
    >
      <Icon drawn={drawn} size={16} />
    </button>
  );
}
