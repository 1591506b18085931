import type { Host } from './host.ts';
import type { PartOfBytes } from './protocol/records.ts';

/** Fetches part by part what the host answered: all else goes on in between. */
export async function allBytes(host: Pick<Host, 'call'>, first: PartOfBytes): Promise<Uint8Array> {
  const parts = [Buffer.from(first.data, 'base64')];
  for (let { rest } = first; rest !== null; ) {
    const part = await host.call('bytes.rest', { rest });
    parts.push(Buffer.from(part.data, 'base64'));
    rest = part.rest;
  }
  return Buffer.concat(parts);
}
