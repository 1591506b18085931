import type { Door } from '../platform/bridge/door.ts';
import type { PageCall, PageEvent, PageNews } from '../shared/contracts/page-bridge/page-call.ts';
import { safely } from '../shared/guarded.ts';

export type MainSide = ReturnType<typeof mainSide>;

/** How the members of a page's bridge reach the main side. */
export function mainSide(door: Pick<Door, 'request' | 'send' | 'read' | 'on'>) {
  return {
    /** Hands on what the main side answers, whose handlers keep to the member's type. */
    request: <Answer>({ channel }: PageCall, ...values: readonly unknown[]) =>
      door.request(channel, ...values) as Promise<Answer>,
    send: ({ channel }: PageCall, ...values: readonly unknown[]) => door.send(channel, ...values),
    /** Hears every value; answers the removal. */
    on: ({ channel }: PageNews, hear: (...values: unknown[]) => void) => door.on(channel, hear),
    /** Undefined when the main side cannot be asked. */
    read: ({ channel }: PageCall) => safely(() => door.read(channel), undefined),
    /** For a page: each listener gets the first value alone, and none when nothing was sent. */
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
