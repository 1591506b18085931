import { Icon } from '../../../../src/shared/icon.tsx';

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
