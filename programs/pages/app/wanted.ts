import { useLayoutEffect } from 'preact/hooks';
import { shownValue } from './shown-value.ts';
import { useChanges } from './use-changes.ts';

/** What a room is to show as soon as it stands, asked for by somebody outside it. */
export function wanted<Value>() {
  const value = shownValue<Value | null>(null);
  return Object.freeze({
    want: value.become,
    use(show: (value: Value) => void) {
      useChanges(value.onChange);
      useLayoutEffect(() => {
        const now = value.now();
        if (now === null) return;
        value.become(null);
        show(now);
      });
    },
  });
}
