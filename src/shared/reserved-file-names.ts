const DEVICE = /^(?:CON|PRN|AUX|NUL|COM[1-9]|LPT[1-9])$/;
const DEVICE_OF_SOME = /^(?:COM0|LPT0|CONIN\$|CONOUT\$|CLOCK\$)$/;
/** Windows reads them as digits. */
const SUPERSCRIPTS: Readonly<Record<string, string>> = { '¹': '1', '²': '2', '³': '3' };

/**
 * The device that every Windows would open in place of a file of this name, whatever its extension.
 * Asked on every system, since a file travels.
 */
export function reservedDevice(name: string): string | null {
  const device = deviceLike(name);
  return DEVICE.test(device) ? device : null;
}

/** Also true of what only some versions take for a device: for names that can be chosen anew. */
export function isReservedDeviceName(stem: string): boolean {
  const device = deviceLike(stem);
  return DEVICE.test(device) || DEVICE_OF_SOME.test(device);
}

function deviceLike(name: string): string {
  const [first = ''] = name.replace(/[¹²³]/g, digit => SUPERSCRIPTS[digit] ?? digit).split('.');
  return first.trimEnd().toUpperCase();
}
