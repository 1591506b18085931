/*
 * Samples memory every 15 seconds, grades each sample as normal, high or critical, and tells the
 * workspace's page once a shortage has lasted. A tick takes a sample, computeMemoryPressure turns
 * it into a level, and shouldHibernate judges the newest levels of a short history. On macOS the
 * system's own level comes from sysctl, read in the background, so a tick works with the answer of
 * an earlier read; elsewhere the share of free memory counts.
 */
import type { Programs } from '../../../platform/programs.ts';
import { system } from '../../../shared/contracts/page-bridge/service-families.ts';
import { safely } from '../../../shared/guarded.ts';
import { singleFlight } from '../../../shared/queues.ts';
import { type Clock, every } from '../../../shared/timers.ts';
import { tellPageNow } from '../../main-window/workspace-page.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';

const SAMPLE_INTERVAL_MS = 15_000;
/**
 * No less than MIN_SUSTAINED, or shouldHibernate would never see enough levels.
 */
const LEVEL_HISTORY = 3;
const DARWIN_SYSCTL_PATH = '/usr/sbin/sysctl';
const DARWIN_SYSCTL_ARGS = ['-n', 'kern.memorystatus_vm_pressure_level'];
const DARWIN_PRESSURE_READ_TIMEOUT_MS = 2_000;
const DARWIN_PRESSURE_MAX_OUTPUT_BYTES = 1024;
/**
 * 35 seconds: an answer read at 0 s still counts at the ticks of 15 s and 30 s, but not at 45 s.
 */
const DARWIN_PRESSURE_MAX_AGE_MS = 2 * SAMPLE_INTERVAL_MS + 5_000;

/** Tells the workspace's page when memory stays short, so that it lets go of what nobody looks at. */
export function startMemoryMonitor({
  desktop: { application, memory, programs },
  workspacePage,
  clock,
}: PageModuleGround): PageModule {
  const darwin = application.platform === 'darwin' ? darwinPressure(programs, clock) : null;
  let levels: readonly MemoryPressure[] = [];

  async function sampleMemory(): Promise<MemorySample> {
    // A failed reading counts as 0 bytes, so the program itself then ranks as normal.
    const appWorkingSetBytes = await memory.ofProgram().catch(() => 0);
    if (darwin) {
      // Set even when null: a member that is present keeps computeMemoryPressure from judging by
      // the two zeros.
      const osPressure = darwin.latest();
      return { appWorkingSetBytes, systemTotalBytes: 0, systemFreeBytes: 0, osPressure };
    }
    // A total of 0 marks a failed reading, and the program's own use then decides alone.
    const { total, free } = safely(memory.ofComputer, { total: 0, free: 0 });
    return { appWorkingSetBytes, systemTotalBytes: total, systemFreeBytes: free };
  }

  async function tick() {
    const level = computeMemoryPressure(await sampleMemory());
    // Not awaited, so a slow sysctl can't hold up this tick; its answer serves a later one.
    void darwin?.refresh();
    levels = [...levels, level].slice(-LEVEL_HISTORY);
    if (shouldHibernate(levels)) {
      tellPageNow(workspacePage, system.onMemoryPressure, { level });
    }
  }

  // Asked before the timer starts, so that the first tick can already find an answer.
  void darwin?.refresh();
  const dispose = every(clock, SAMPLE_INTERVAL_MS, () => void tick());
  return Object.freeze<PageModule>({ name: 'memory monitor', dispose });
}

/** What macOS says by a program of its own; an old word does not count. */
function darwinPressure(programs: Pick<Programs, 'run'>, clock: Clock) {
  let last: { readonly level: MemoryPressure; readonly at: number } | null = null;
  return Object.freeze({
    latest: () =>
      last !== null && clock.elapsed() - last.at <= DARWIN_PRESSURE_MAX_AGE_MS ? last.level : null,
    refresh: singleFlight(async () => {
      const { code, stdout } = await programs.run(DARWIN_SYSCTL_PATH, DARWIN_SYSCTL_ARGS, {
        limitMs: DARWIN_PRESSURE_READ_TIMEOUT_MS,
        maxOutputBytes: DARWIN_PRESSURE_MAX_OUTPUT_BYTES,
      });
      const level = code === 0 ? parseDarwinVmPressureLevel(stdout) : null;
      // A read with a bad exit code or an unknown word wipes the older level too, and latest then
      // gives null.
      last = level && { level, at: clock.elapsed() };
    }),
  });
}

type MemoryPressure = 'normal' | 'high' | 'critical';

interface MemorySample {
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
  const ofApp = level(
    appWorkingSetBytes >= APP_HIGH_BYTES,
    appWorkingSetBytes >= APP_CRITICAL_BYTES,
  );
  // Null still ends here and counts as normal; only undefined goes on to the free memory.
  if (osPressure !== undefined) return maxLevel(ofApp, osPressure ?? 'normal');
  if (systemTotalBytes <= 0) return ofApp;
  const free = systemFreeBytes / systemTotalBytes;
  // With 1 of 16 GiB free the ratio is 0.0625, which is high; a program at 3,500 MiB still makes
  // the whole critical.
  return maxLevel(ofApp, level(free <= SYSTEM_HIGH_FREE_RATIO, free <= SYSTEM_CRITICAL_FREE_RATIO));
}

/** A short need of memory is nobody's business. */
function shouldHibernate(levels: readonly MemoryPressure[]): boolean {
  // After normal, high, critical the last two pass; after high, normal, critical they don't. A
  // single level is too few.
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
  return /^\d{1,3}$/.test(told) ? (levels[Number(told)] ?? null) : null;
}

function level(isHigh: boolean, isCritical: boolean): MemoryPressure {
  if (isCritical) return 'critical';
  return isHigh ? 'high' : 'normal';
}

function maxLevel(one: MemoryPressure, other: MemoryPressure): MemoryPressure {
  return SEVERITY[other] > SEVERITY[one] ? other : one;
}
