import { pageBase64 } from './page-base64.ts';
import { valueCodec } from './values.ts';

/** Filled in for each page; the page itself cannot know it. */
declare const DESKTOP_DOOR: string;
declare const DESKTOP_PLATFORM: NodeJS.Platform;

/** What a bridge script imports: its way to the main side. It runs before every script of the page. */
export interface Door {
  readonly platform: NodeJS.Platform;
  /** Rejects with an error of the handler's message. */
  request(channel: string, ...values: readonly unknown[]): Promise<unknown>;
  send(channel: string, ...values: readonly unknown[]): void;
  /** Waits for the main side: for the few facts that a page needs before it can begin. */
  read(channel: string, ...values: readonly unknown[]): unknown;
  /** Hears what the main side sends to the page; answers the removal. */
  on(channel: string, hear: (...values: unknown[]) => void): () => void;
  /** Gives the page one frozen member of its window; a name that is taken throws. */
  expose(name: string, value: object): void;
}

export const door: Door = openDoor();

function openDoor(): Door {
  // The page may replace its window's members later, so all that is needed is taken now.
  const dispatch = window.dispatchEvent.bind(window);
  const afterThis = window.queueMicrotask.bind(window);
  const { CustomEvent } = window;
  const { parse, stringify } = JSON;
  const { apply } = Reflect;
  const readDetail = Object.getOwnPropertyDescriptor(CustomEvent.prototype, 'detail')?.get;
  const codec = valueCodec(pageBase64);
  const waiting = new Map<number, (head: Head, values: string) => void>();
  const hearing = new Map<string, Set<(...values: unknown[]) => void>>();
  let lastRequest = 0;
  let read: string | null = null;
  let isReading = false;

  const say = (way: '>' | '?', head: object, values: readonly unknown[]) => {
    const detail = `${stringify(bare(head))}\n${codec.encode(values)}`;
    dispatch(new CustomEvent(`${DESKTOP_DOOR}${way}`, bare({ detail })));
  };

  window.addEventListener(`${DESKTOP_DOOR}<`, event => {
    // Nothing of the page's may run here, be it a getter: `window.event` would tell it the name.
    const text: unknown = readDetail && apply(readDetail, event, []);
    if (typeof text !== 'string') return;
    if (isReading) read = text;
    else afterThis(() => take(text));
  });

  function take(text: string) {
    const end = text.indexOf('\n');
    const head: Head = parse(text.slice(0, end));
    const values = text.slice(end + 1);
    if (head.re !== undefined) {
      waiting.get(head.re)?.(head, values);
      waiting.delete(head.re);
    } else {
      for (const hear of [...(hearing.get(head.channel ?? '') ?? [])])
        afterThis(() => hear(...codec.decode(values)));
    }
  }

  return Object.freeze({
    platform: DESKTOP_PLATFORM,
    request: (channel: string, ...values: readonly unknown[]) =>
      new Promise((resolve, reject) => {
        lastRequest += 1;
        const n = lastRequest;
        say('>', { kind: 'request', n, channel }, values);
        waiting.set(n, (head, answer) => {
          if (head.error === undefined) resolve(codec.decode(answer)[0]);
          else reject(new Error(head.error));
        });
      }),
    send(channel: string, ...values: readonly unknown[]) {
      say('>', { kind: 'send', channel }, values);
    },
    read(channel: string, ...values: readonly unknown[]) {
      isReading = true;
      read = null;
      try {
        say('?', { kind: 'read', channel }, values);
      } finally {
        isReading = false;
      }
      return read ? codec.decode(read)[0] : undefined;
    },
    on(channel: string, hear: (...values: unknown[]) => void) {
      const entry = (...values: unknown[]) => hear(...values);
      const all = hearing.get(channel) ?? new Set();
      hearing.set(channel, all.add(entry));
      return () => {
        all.delete(entry);
      };
    },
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
