import { shownValue } from './shown-value.ts';

interface State<Value> {
  readonly now: () => Value;
  readonly onChange: (listener: () => void) => unknown;
}

/** Tells the person's other windows what this one alone has, and hears what they ask of it. */
export function shareState(
  name: string,
  { now, onChange }: State<unknown>,
  hear: (asked: unknown) => void,
): void {
  const channel = new BroadcastChannel(name);
  const tell = () => channel.postMessage(now());
  onChange(tell);
  channel.onmessage = ({ data }) => {
    if (data === 'tell') tell();
    else hear(data);
  };
  // What this one had before it was loaded anew has ended.
  tell();
}

/** The same in another window; null: nothing was told that can be read. */
export function remoteState<Value>(
  name: string,
  read: (told: unknown) => Value | null,
  first: Value,
) {
  const channel = new BroadcastChannel(name);
  const { now, become, onChange } = shownValue(first);
  channel.onmessage = ({ data }) => {
    const told = read(data);
    if (told !== null) become(told);
  };
  channel.postMessage('tell');
  return Object.freeze({ now, onChange, ask: (asked: unknown) => channel.postMessage(asked) });
}

/** What needs to be said only once, to whichever windows stand there. */
export function sayToOthers(name: string, said: unknown): void {
  const channel = new BroadcastChannel(name);
  channel.postMessage(said);
  channel.close();
}
