import type { Host } from './host.ts';
import type { LoginItem } from './protocol/records.ts';

export type { LoginItem, LoginItemState } from './protocol/records.ts';

/** What the computer opens when the person signs in to it. All reject where it has no such list. */
export type LoginItems = ReturnType<typeof createLoginItems>;

export function createLoginItems(host: Host) {
  return Object.freeze({
    read: (item: LoginItem) => host.call('login-item.read', { item }),
    async set(item: LoginItem, on: boolean) {
      await host.call('login-item.set', { item, on });
    },
  });
}
