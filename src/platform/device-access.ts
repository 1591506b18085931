import type { Answer, Arguments, Host } from './host.ts';

type Kind = Arguments<'device.access'>['kind'];

/** Whether macOS lets the program hear and see. Both reject elsewhere, where no program is asked. */
export interface DeviceAccess {
  status(kind: Kind): Promise<Answer<'device.access'>>;
  /** The system asks the person, once and for all; answers whether the program may. */
  ask(kind: Exclude<Kind, 'screen'>): Promise<boolean>;
}

export function createDeviceAccess(host: Host): DeviceAccess {
  return Object.freeze({
    status: async (kind: Kind) => host.call('device.access', { kind }),
    ask: async (kind: Exclude<Kind, 'screen'>) => host.call('device.ask', { kind }),
  });
}
