const DEVICE = /^(?:CON|PRN|AUX|NUL|COM\d|LPT\d|CONIN\$|CONOUT\$|CLOCK\$)$/;
/** Windows reads them as digits. */
const SUPERSCRIPTS: Readonly<Record<string, string>> = { '¹': '1', '²': '2', '³': '3' };

/**
 * The device that Windows would open in place of a file of this name, whatever its extension. Asked
 * on every system, since a file travels.
 */
export function reservedDevice(name: string): string | null {
  const [first = ''] = name.replace(/[¹²³]/g, digit => SUPERSCRIPTS[digit] ?? digit).split('.');
  const device = first.trimEnd().toUpperCase();
  return DEVICE.test(device) ? device : null;
}

export function isReservedDeviceName(stem: string): boolean {
  return reservedDevice(stem) !== null;
}
