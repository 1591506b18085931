import { pageBase64 } from './page-base64.ts';
import { parcel, unpacker } from './parcels.ts';
import { encodeValues } from './values.ts';

/** Filled in for each page; the page itself cannot know it. */
declare const DESKTOP_DOOR: string;
declare const DESKTOP_PLATFORM: NodeJS.Platform;

/** What a bridge script imports: its way to the main side. It runs before every script of the page. */
export type Door = typeof door;

export const door = openDoor();

function openDoor() {
  // The page may replace its window's members later, so all that is needed is taken now.
  const dispatch = window.dispatchEvent.bind(window);
  const afterThis = window.queueMicrotask.bind(window);
  const { CustomEvent } = window;
  const { parse, stringify } = JSON;
  const { apply } = Reflect;
  const readDetail = Object.getOwnPropertyDescriptor(CustomEvent.prototype, 'detail')?.get;
  const incoming = unpacker(pageBase64);
  const waiting = new Map<number, (head: Head, readValues: () => unknown[]) => void>();
  const hearing = new Map<string, Set<(...values: unknown[]) => void>>();
  // An answer to what stood here before must not be taken for one of this page's own.
  let lastRequest = Date.now() * 1000;
  let read: string | null = null;
  let isReading = false;

  const tell = (way: '>' | '?', detail: string) =>
    dispatch(new CustomEvent(`${DESKTOP_DOOR}${way}`, bare({ detail })));
  const say = (head: object, values: readonly unknown[]) => {
    const next = parcel(stringify(bare(head)), values, pageBase64);
    for (let text = next(); text !== null; text = next()) tell('>', text);
  };

  window.addEventListener(`${DESKTOP_DOOR}<`, event => {
    // Nothing of the page's may run here, be it a getter: `window.event` would tell it the name.
    const text: unknown = readDetail && apply(readDetail, event, []);
    if (typeof text !== 'string') return;
    if (isReading) read = text;
    else afterThis(() => take(text));
  });

  function take(text: string) {
    if (incoming.takeSlice(text)) return;
    const end = text.indexOf('\n');
    const head: Head = parse(text.slice(0, end));
    const decode = incoming.reader();
    const readValues = () => decode(text.slice(end + 1));
    if (head.re !== undefined) {
      waiting.get(head.re)?.(head, readValues);
      waiting.delete(head.re);
    } else {
      for (const hear of [...(hearing.get(head.channel ?? '') ?? [])])
        afterThis(() => hear(...readValues()));
    }
  }

  return Object.freeze({
    platform: DESKTOP_PLATFORM,
    /** Rejects with an error of the handler's message. */
    request: (channel: string, ...values: readonly unknown[]) =>
      new Promise((resolve, reject) => {
        lastRequest += 1;
        const n = lastRequest;
        say({ kind: 'request', n, channel }, values);
        waiting.set(n, (head, readValues) => {
          if (head.error === undefined) resolve(readValues()[0]);
          else reject(new Error(head.error));
        });
      }),
    send(channel: string, ...values: readonly unknown[]) {
      say({ kind: 'send', channel }, values);
    },
    /** Waits for the main side: for the few facts that a page needs before it can begin. */
    read(channel: string, ...values: readonly unknown[]) {
      isReading = true;
      read = null;
      try {
        const head = stringify(bare({ kind: 'read', channel }));
        tell('?', `${head}\n${encodeValues(values, pageBase64.encode)}`);
      } finally {
        isReading = false;
      }
      return read ? unpacker(pageBase64).reader()(read)[0] : undefined;
    },
    /** Hears what the main side sends to the page; answers the removal. */
    on(channel: string, hear: (...values: unknown[]) => void) {
      const entry = (...values: unknown[]) => hear(...values);
      const all = hearing.get(channel) ?? new Set();
      hearing.set(channel, all.add(entry));
      return () => {
        all.delete(entry);
      };
    },
    /** Gives the page one frozen member of its window; a name that is taken throws. */
    expose(name: string, value: object) {
      Object.defineProperty(window, name, { value: Object.freeze(value), enumerable: true });
    },
  });
}

/** Without a prototype, where the page could put what chooses another channel, such as `toJSON`. */
function bare<Members extends object>(members: Members) {
  return { __proto__: null, ...members };
}

interface Head {
  readonly re?: number;
  readonly error?: string;
  readonly channel?: string;
}
