import { useEffect } from 'preact/hooks';

/** Does what the card's own way back does; undefined: it has none. */
export function useEscape(leave: (() => void) | undefined): void {
  useEffect(() => {
    const hear = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') leave?.();
    };
    addEventListener('keydown', hear);
    return () => removeEventListener('keydown', hear);
  }, [leave]);
}
