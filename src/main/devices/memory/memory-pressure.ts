/**
 * Grades a memory sample and decides whether a shortage has lasted. computeMemoryPressure takes
 * the worse of two levels, the program's own use and the state of the computer, where a level
 * given by the system replaces the ratio of free memory. The caller keeps the levels in order,
 * oldest first, and hands them to shouldHibernate.
 */
export type MemoryPressure = 'normal' | 'high' | 'critical';

export interface MemorySample {
  readonly appWorkingSetBytes: number;
  readonly systemTotalBytes: number;
  readonly systemFreeBytes: number;
  /** What the system itself says; then how much is free does not count. Null: it says nothing now. */
  readonly osPressure?: MemoryPressure | null;
}

const MIB = 2 ** 20;
const APP_HIGH_BYTES = 2_500 * MIB;
const APP_CRITICAL_BYTES = 3_500 * MIB;
const SYSTEM_HIGH_FREE_RATIO = 0.1;
const SYSTEM_CRITICAL_FREE_RATIO = 0.05;
const SEVERITY = { normal: 0, high: 1, critical: 2 };
const MIN_SUSTAINED = 2;

export function computeMemoryPressure({
  appWorkingSetBytes,
  systemTotalBytes,
  systemFreeBytes,
  osPressure,
}: MemorySample): MemoryPressure {
  // Both limits are inclusive: 3,000 MiB is high, and exactly 3,500 MiB is critical.
  const ofApp = level(
    appWorkingSetBytes >= APP_HIGH_BYTES,
    appWorkingSetBytes >= APP_CRITICAL_BYTES,
  );
  if (osPressure !== undefined) return maxLevel(ofApp, osPressure ?? 'normal');
  // Without a total there is no ratio to work out, so the program's use decides.
  if (systemTotalBytes <= 0) return ofApp;
  const free = systemFreeBytes / systemTotalBytes;
  return maxLevel(ofApp, level(free <= SYSTEM_HIGH_FREE_RATIO, free <= SYSTEM_CRITICAL_FREE_RATIO));
}

/** A short need of memory is nobody's business. */
export function shouldHibernate(levels: readonly MemoryPressure[]): boolean {
  const last = levels.slice(-MIN_SUSTAINED);
  return last.length === MIN_SUSTAINED && !last.includes('normal');
}

/** As macOS numbers them; null for any other word. */
export function parseDarwinVmPressureLevel(output: string): MemoryPressure | null {
  const levels: Readonly<Record<string, MemoryPressure>> = {
    1: 'normal',
    2: 'high',
    4: 'critical',
  };
  const told = output.trim();
  // The output "2" with a line break gives high; "3" or empty output gives null.
  return /^\d{1,3}$/.test(told) ? (levels[Number(told)] ?? null) : null;
}

function level(isHigh: boolean, isCritical: boolean): MemoryPressure {
  if (isCritical) return 'critical';
  return isHigh ? 'high' : 'normal';
}

function maxLevel(one: MemoryPressure, other: MemoryPressure): MemoryPressure {
  return SEVERITY[other] > SEVERITY[one] ? other : one;
}
