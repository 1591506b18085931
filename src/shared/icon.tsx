interface IconProps {
  /** A path of lines, on a square that is 12 units wide unless `size` says more. */
  readonly drawn: string;
  readonly size?: number;
}

/** Means nothing by itself: whoever shows it names what it stands for. */
export function Icon({ drawn, size = 12 }: IconProps) {
  return (
    <svg viewBox={`0 0 ${size} ${size}`} aria-hidden="true">
      <path d={drawn} />
    </svg>
  );
}
