const DEVICE = /^(?:CON|PRN|AUX|NUL|COM\d|LPT\d|CONIN\$|CONOUT\$|CLOCK\$)$/i;
/** Windows reads them as digits. */
const SUPERSCRIPTS: Readonly<Record<string, string>> = { '¹': '1', '²': '2', '³': '3' };

/**
 * Whether Windows takes a file of this name, given without its extension, for a device. Asked on
 * every system, since a file travels.
 */
export function isReservedDeviceName(stem: string): boolean {
  const [first = ''] = stem.replace(/[¹²³]/g, digit => SUPERSCRIPTS[digit] ?? digit).split('.');
  return DEVICE.test(first.trimEnd());
}
