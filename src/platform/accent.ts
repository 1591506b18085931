import { emitter, heard } from './events.ts';
import type { Host } from './host.ts';

/**
 * The colour in which the computer marks what counts, in eight hexadecimal digits: red, green, blue and
 * alpha; "" where the system has none.
 */
export function createAccent(host: Host) {
  const events = emitter<{ changed: readonly [] }>();
  let now = '';

  function changed(colour: string) {
    now = colour;
    events.tell('changed');
  }
  host.on('ready', ({ accent }) => changed(accent));
  host.on('accent.changed', ({ colour }) => changed(colour));
  return Object.freeze({ ...heard(events), colour: () => now });
}
