/*
 * Drives the scan desk against an invented scanner bridge, and checks which bytes are kept, which
 * problem is told and where the program was looked for. Each test gets its desk from scans(),
 * where the devices and the look settings feed listDevices and a callback plays the scan itself.
 * What the desk hands on to be kept lands in one array, which a test may compare once the scan has
 * been awaited.
 */
import { expect, it } from 'vitest';
import { openScans } from '../../../programs/pages/app/scan/scans.ts';
import type { ScanResult } from '../../../src/shared/contracts/page-bridge/file-families.ts';
import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';

const PAPER = { device: 'Desk', dpi: 300, colorMode: 'Color', source: 'Flatbed' } as const;

interface Look {
  readonly error: string | null;
  readonly debug: unknown;
  readonly platform: string;
}

/**
 * Stands in the place of the scan for tests that only look for devices and never start one.
 */
const nothing = async () => ({ pdfBase64: null, error: 'SCAN_FAILED' });

/**
 * The diagnostic names the same failed path whatever the test passes, so the line with C:\NAPS2 in
 * the expectations comes from here.
 */
function scans(
  devices: readonly unknown[],
  answer: () => Promise<ScanResult>,
  { error = null, debug = [], platform = 'win32' }: Partial<Look> = {},
) {
  const kept: Blob[] = [];
  const scanner: PageBridge['scanner'] = {
    hasNaps2: async () => true,
    diagnostic: async () => ({ resolved: null, checked: ['✗ C:\\NAPS2'] }),
    listDevices: async () => ({ devices, error, debug }),
    scan: answer,
    openInstallPage: async () => {},
  };
  const keep = async (pdf: Blob) => void kept.push(pdf);
  return { kept, desk: openScans({ scanner, platform, keep }) };
}

it('keeps what was scanned, byte by byte, and scans one document at a time', async () => {
  // The byte 255 cannot occur in UTF-8, so a detour through text on the way to the Blob would show
  // up as a difference.
  const pdfBase64 = Buffer.from([0, 127, 255]).toString('base64');
  const asked: string[] = [];
  const { desk, kept } = scans([{ name: 'Desk', driver: 'wia' }, { name: 7 }], async () => {
    asked.push('scan');
    return { pdfBase64, byteLength: 3, error: null };
  });
  await desk.look();
  expect(desk.scanners()).toEqual([{ name: 'Desk', driver: 'wia' }]);
  // Both calls are made before either is awaited, so the second meets a desk that is already
  // scanning and must not reach the bridge.
  const scanned = Promise.all([desk.scan(PAPER), desk.scan(PAPER)]);
  expect(desk.state()).toBe('scanning');
  await scanned;
  expect(asked).toHaveLength(1);
  const [pdf] = kept;
  expect(new Uint8Array((await pdf?.arrayBuffer()) ?? [])).toEqual(new Uint8Array([0, 127, 255]));
});

it('says what went wrong until the next attempt, also when the program does not answer', async () => {
  let fails = true;
  const { desk, kept } = scans([], async () => {
    if (fails) throw new Error('gone');
    return { pdfBase64: null, error: 'SCAN_NO_OUTPUT' };
  });
  await desk.scan(PAPER);
  expect(desk.problem()).toBe('SCAN_FAILED');
  fails = false;
  const again = desk.scan(PAPER);
  // Read before the scan is awaited: the old problem has to go as the attempt begins, not when its
  // answer comes.
  expect(desk.problem()).toBe(null);
  await again;
  expect([desk.problem(), desk.state(), kept]).toEqual(['SCAN_NO_OUTPUT', 'resting', []]);
});

// Each row gives the devices, the look settings, and then the expected problem with the expected
// lines. An exit code of 0 becomes a tick; -1 becomes a cross followed by the trimmed stderr. On
// linux the same bridge error turns into SCAN_NOT_HERE, and no searched place is listed.
it.each<[string, readonly unknown[], Partial<Look>, readonly [string | null, readonly string[]]]>([
  [
    'no program',
    [],
    { error: 'SCAN_NAPS2_NOT_INSTALLED' },
    ['SCAN_NAPS2_NOT_INSTALLED', ['✗ C:\\NAPS2']],
  ],
  [
    'no scanner',
    [],
    {
      debug: [
        { driver: 'wia', exitCode: 0, stderr: '', cmd: '' },
        { driver: 'escl', exitCode: -1, stderr: 'Error: SCAN_TIMEOUT\n' },
      ],
    },
    [null, ['✗ C:\\NAPS2', '✓ WIA', '✗ ESCL: Error: SCAN_TIMEOUT']],
  ],
  [
    'a system without scanning',
    [],
    { error: 'SCAN_NAPS2_NOT_INSTALLED', platform: 'linux' },
    ['SCAN_NOT_HERE', []],
  ],
  ['a scanner', [{ name: 'Desk', driver: 'wia' }], {}, [null, []]],
])('says where it looked: %s', async (_, devices, look, expected) => {
  const { desk } = scans(devices, nothing, look);
  await desk.look();
  expect([desk.problem(), desk.searched()]).toEqual(expected);
});
