import type { Door } from '../platform/bridge/door.ts';
import type { PageCall, PageEvent, PageNews } from '../shared/contracts/page-bridge/page-call.ts';

/** How the members of a page's bridge reach the main side. */
export interface MainSide {
  /** Hands on what the main side answers, whose handlers keep to the member's type. */
  request<Answer>(call: PageCall, ...values: readonly unknown[]): Promise<Answer>;
  send(call: PageCall, ...values: readonly unknown[]): void;
  /** Undefined when the main side cannot be asked. */
  read(call: PageCall): unknown;
  /** Hears every value; answers the removal. */
  on(news: PageNews, hear: (...values: unknown[]) => void): () => void;
  /** For a page: each listener gets the first value alone, and none when nothing was sent. */
  event<Value>(news: PageNews<Value>): PageEvent<Value>;
}

export function mainSide(door: Pick<Door, 'request' | 'send' | 'read' | 'on'>): MainSide {
  return {
    request: <Answer>({ channel }: PageCall, ...values: readonly unknown[]) =>
      door.request(channel, ...values) as Promise<Answer>,
    send: ({ channel }, ...values) => door.send(channel, ...values),
    on: ({ channel }, hear) => door.on(channel, hear),
    read({ channel }) {
      try {
        return door.read(channel);
      } catch {
        return undefined;
      }
    },
    event:
      <Value>({ channel }: PageNews<Value>): PageEvent<Value> =>
      hear =>
        door.on(channel, (...values) => hear(...(values.slice(0, 1) as [Value]))),
  };
}

/** Two events as one that says which of them came; removed together. */
export function eitherOf(yes: PageEvent<unknown>, no: PageEvent<unknown>): PageEvent<boolean> {
  return hear => {
    const removeYes = yes(() => hear(true));
    const removeNo = no(() => hear(false));
    return () => {
      removeYes();
      removeNo();
    };
  };
}

/** What cannot be read as the contract has it never reaches the page. */
export function readEvent<Value>(
  event: PageEvent<unknown>,
  read: (value: unknown) => Value | null,
): PageEvent<Value> {
  return hear =>
    event(value => {
      const known = read(value);
      if (known !== null) hear(known);
    });
}
