import { Icon } from '../../../../src/shared/icon.tsx';

/** What tools of several rooms have in common. */
export const SIGNS = Object.freeze({
  cross: 'M4 4l8 8m0-8l-8 8',
  up: 'M3 10l5-5 5 5',
  down: 'M3 6l5 5 5-5',
});

interface ToolProps {
  readonly name: string;
  readonly act: (press: MouseEvent) => unknown;
  readonly drawn: string;
  /** How many units wide it is drawn. */
  readonly size?: number;
  readonly class?: string;
  /** Of one that stays in until it is pressed again. */
  readonly isPressed?: boolean;
  readonly isOff?: boolean;
  /** Tab passes it by: a key does the same. */
  readonly hasKey?: boolean;
  /** It points the other way where one reads from right to left. */
  readonly turns?: boolean;
}

/** A button that shows no words. */
export function Tool({ name, act, drawn, size = 16, isOff = false, turns, ...tool }: ToolProps) {
  return (
    <button
      type="button"
      class={turns ? 'turns' : tool.class}
      title={name}
      aria-label={name}
      aria-pressed={tool.isPressed}
      disabled={isOff}
      tabIndex={tool.hasKey ? -1 : 0}
      onClick={act}
    >
      <Icon drawn={drawn} size={size} />
    </button>
  );
}
