import { mainSide } from '../../src/page-bridges/main-side.ts';
import type { Door } from '../../src/platform/bridge/door.ts';

type Said = readonly [
  way: 'request' | 'send' | 'read' | 'on',
  channel: string,
  ...values: unknown[],
];

/** The bridge's way to a main side that is played: answers with `answer`, and notes what was said. */
export type PlayedDoor = ReturnType<typeof playedDoor>;

export function playedDoor(
  answer: (channel: string, ...values: unknown[]) => unknown = () => null,
) {
  const said: Said[] = [];
  const hearing = new Set<{ channel: string; hear: (...values: unknown[]) => void }>();
  const door: Pick<Door, 'request' | 'send' | 'read' | 'on'> = {
    async request(channel, ...values) {
      said.push(['request', channel, ...values]);
      return answer(channel, ...values);
    },
    send(channel, ...values) {
      said.push(['send', channel, ...values]);
    },
    read(channel, ...values) {
      said.push(['read', channel, ...values]);
      return answer(channel, ...values);
    },
    on(channel, hear) {
      said.push(['on', channel]);
      const entry = { channel, hear };
      hearing.add(entry);
      return () => hearing.delete(entry);
    },
  };
  return {
    main: mainSide(door),
    said,
    /** The main side sends an event to the page. */
    tell(channel: string, ...values: unknown[]) {
      for (const entry of [...hearing]) if (entry.channel === channel) entry.hear(...values);
    },
  };
}
