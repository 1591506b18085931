/*
 * Sends a page one piece of news, as a value or by the choice of channel.
 */
import type { Page } from '../../platform/pages.ts';
import type { PageNews } from '../../shared/contracts/page-bridge/page-call.ts';

/** What an event carries, if anything. */
export type Told<Value> = [Value] extends [undefined] ? [] : [value: Value];

export function tellPage<Value>(
  page: Pick<Page, 'send'>,
  { channel, no }: PageNews<Value>,
  ...value: Told<Value>
): void {
  // With `no` given, the value only picks the channel and is not sent: false goes out on `no`.
  if (no === undefined) page.send(channel, ...value);
  else page.send(value[0] ? channel : no);
}
