/*
 * Builds one request sender and one hop policy and gives both to the directory and the tuner, so
 * the two send through the same filter and judge addresses by the same rules. The directory comes
 * first because the tuner looks stations up through it. What pages are told is playing leaves by
 * the tuner's emitNowPlaying.
 */
import type { TlsTrust } from '../../platform/network/new-connection.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import { createRadioDirectory, type RadioDirectory } from './directory/radio-directory.ts';
import type { HopPolicy } from './requests/hop-policy.ts';
import { createRadioRequest } from './requests/radio-request.ts';
import { openStreamRoad, type StreamRoadPorts } from './stream-road.ts';
import { createRadioTuner, type EmitNowPlaying, type RadioTuner } from './tuner/radio-tuner.ts';

/** What plays stations on the main side, for the whole run. */
export interface RadioRuntime {
  readonly directory: Pick<RadioDirectory, 'searchStations'>;
  readonly tuner: Pick<RadioTuner, 'tune' | 'stop' | 'releaseOwner'>;
  dispose(): void;
}

interface RadioRuntimePorts
  extends StreamRoadPorts,
    Pick<PageModuleGround, 'desktop' | 'siteFilter' | 'clock'> {
  /** Whom the radio's requests trust; the public authorities when absent. */
  readonly tls?: TlsTrust | undefined;
  readonly emitNowPlaying: EmitNowPlaying;
}

export function createRadioRuntime(ports: RadioRuntimePorts): RadioRuntime {
  const { siteFilter, tls, clock } = ports;
  const { application, network } = ports.desktop;
  const userAgent = `Kelvora/${application.version}`;
  const request = createRadioRequest({ network, tls, siteFilter, userAgent });
  const policy: HopPolicy = {
    evaluateUrl: siteFilter.evaluateRadioUrl,
    resolveHost: network.addressesOf,
  };
  const directory = createRadioDirectory({ request, policy, clock });
  const tuner = createRadioTuner({
    request,
    policy,
    lookupStation: directory.lookupStation,
    emitNowPlaying: ports.emitNowPlaying,
    clock,
  });
  // Keeps the function that ends the watching, since dispose has to call it.
  const stopWatchingPolicy = siteFilter.onFilterPolicyChanged(tuner.revalidate);
  openStreamRoad(ports, tuner);
  return Object.freeze<RadioRuntime>({
    directory,
    tuner,
    // Watching ends first, so that no change of the filter's policy reaches a tuner already
    // disposed. The tuner goes before the directory whose lookupStation it holds.
    dispose() {
      stopWatchingPolicy();
      tuner.dispose();
      directory.dispose();
    },
  });
}
