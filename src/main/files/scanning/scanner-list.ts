/*
 * Finds the scanners by running the program once for each driver of the platform, all at the same
 * time, and merges the names from the runs that succeeded. A finished listing is kept for a few
 * seconds, and calls during a search share that search. A driver that fails only adds a debug
 * entry, but a missing program rejects the whole call.
 */
import { singleFlight } from '../../../shared/queues.ts';
import { linesOf, type Naps2Search } from './find-naps2.ts';
import { type Naps2Ports, type ProgramResult, runNaps2 } from './run-naps2.ts';
import { supportedScanDrivers } from './scan-options.ts';

const LIST_DEVICES_CACHE_MS = 5000;
const PROBE_MS = 30_000;
/** Of scanners in the network: one that answers at all does so soon. */
const NETWORK_PROBE_MS = 15_000;
/**
 * Equal to the longest device name that validateScanOptions accepts.
 */
const MOST_NAME_CHARS = 200;

interface ScannerListing {
  readonly devices: readonly { readonly name: string; readonly driver: string }[];
  readonly debug: readonly (ProgramResult & { readonly driver: string; readonly cmd: string })[];
}

interface ScannerListPorts extends Naps2Ports {
  readonly search: Pick<Naps2Search, 'resolveNaps2Command'>;
  readonly platform: NodeJS.Platform;
}

/** Asks all kinds of scanners at once; whoever asks meanwhile or just afterwards gets the same. */
export function scannerList(ports: ScannerListPorts): () => Promise<ScannerListing> {
  const { search, platform, clock } = ports;
  let last: { readonly listing: ScannerListing; readonly until: number } | null = null;

  const look = singleFlight(async () => {
    const command = await search.resolveNaps2Command();
    if (command === null) throw new Error('SCAN_NAPS2_NOT_INSTALLED');
    const probe = async (driver: string) => {
      const [executable, ...args] = command;
      const words = [executable, ...args, '--listdevices', '--driver', driver] as const;
      const limitMs = driver === 'escl' ? NETWORK_PROBE_MS : PROBE_MS;
      // A run that rejects becomes an entry with exit code -1; otherwise one driver's failure
      // would reject Promise.all and lose the others' names.
      const result = await runNaps2(ports, words, limitMs).result.catch((error: unknown) => ({
        ...{ exitCode: -1, stdout: '' },
        stderr: String(error),
      }));
      return { driver, cmd: words.join(' '), ...result };
    };
    const debug = await Promise.all(supportedScanDrivers(platform).map(probe));
    // Names are made distinct within one driver only, so a scanner found through both wia and
    // twain is listed twice, once with each.
    const devices = debug
      .filter(({ exitCode }) => exitCode === 0)
      .flatMap(({ driver, stdout }) => namesIn(stdout).map(name => ({ name, driver })));
    const listing = { devices, debug };
    // Counted from the end of the search: one that ends at 12,000 is reused until just before
    // 17,000. A search that throws never gets here, so no failure is kept.
    last = { listing, until: clock.elapsed() + LIST_DEVICES_CACHE_MS };
    return listing;
  });
  return async () => (last && last.until > clock.elapsed() ? last.listing : look());
}

function namesIn(output: string): readonly string[] {
  return [...new Set(linesOf(output).filter(({ length }) => length <= MOST_NAME_CHARS))];
}
