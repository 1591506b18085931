import type { Arguments, Host } from './host.ts';

type Kind = Arguments<'device.access'>['kind'];

/** Whether the system lets the program hear and see. Both reject where it leaves that to the program. */
export function createDeviceAccess(host: Host) {
  return Object.freeze({
    status: async (kind: Kind) => host.call('device.access', { kind }),
    /**
     * macOS asks the person, once and for all; answers whether the program may. For the screen they
     * answer later, in the system's settings.
     */
    ask: async (kind: Kind) => host.call('device.ask', { kind }),
  });
}
