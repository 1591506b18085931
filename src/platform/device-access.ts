import type { Answer, Arguments, Host } from './host.ts';

type Kind = Arguments<'device.access'>['kind'];

/** Whether the system lets the program hear and see. Both reject where it leaves that to the program. */
export interface DeviceAccess {
  status(kind: Kind): Promise<Answer<'device.access'>>;
  /**
   * macOS asks the person, once and for all; answers whether the program may. For the screen they
   * answer later, in the system's settings.
   */
  ask(kind: Kind): Promise<boolean>;
}

export function createDeviceAccess(host: Host): DeviceAccess {
  return Object.freeze({
    status: async (kind: Kind) => host.call('device.access', { kind }),
    ask: async (kind: Kind) => host.call('device.ask', { kind }),
  });
}
