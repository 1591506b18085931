import type { Session, Sessions } from '../../platform/sessions.ts';
import { LOCAL_HOST } from '../../shared/contracts/local-constants.ts';
import { BROWSER_PARTITION } from '../../shared/contracts/managed-browser.ts';
import { parseUrl } from './addresses.ts';
import { WHATSAPP_PARTITION } from './browser-partitions.ts';
import { type ScreeningRules, screenFilterRequest } from './request-screening.ts';
import type { UserPartitions } from './user-partitions.ts';

export type PartitionFence = ReturnType<typeof createPartitionFence>;

interface PartitionFencePorts {
  readonly sessions: Pick<Sessions, 'fromPartition'>;
  readonly partitions: Pick<UserPartitions, 'recordUserPartition'>;
  readonly siteFilter: ScreeningRules;
  readonly platform: NodeJS.Platform;
}

export function createPartitionFence({
  sessions,
  partitions,
  siteFilter,
  platform,
}: PartitionFencePorts) {
  const fenced = new Set<Session>();

  return Object.freeze({
    /**
     * Before any view of the partition is made: keeps its pages from what the person is not to meet,
     * and from this computer and its network. Nothing happens for a partition that is not kept.
     */
    applyFilterToPartition(partition: string) {
      if (!partition.startsWith('persist:')) return;
      partitions.recordUserPartition(partition);
      const session = sessions.fromPartition(partition);
      if (fenced.has(session)) return;
      fenced.add(session);
      const agent = userAgentOf(partition, session.userAgent(), platform);
      if (agent !== session.userAgent()) session.setUserAgent(agent);
      session.setRequestFilter(request => {
        const address = parseUrl(request.url);
        if (address !== null && !WEB.test(address.protocol)) return true;
        // The site filter lets the workspace's own host pass, but its front is for its own pages.
        return !isWorkspace(address) && screenFilterRequest(request, siteFilter);
      });
      session.setHeaderRule(['*'], ({ url, initiatorOrigin = '' }) => {
        const comesFromHere = isThisComputer(parseUrl(initiatorOrigin));
        return comesFromHere && !isThisComputer(parseUrl(url)) ? NO_REFERRER : {};
      });
    },
  });
}

const WEB = /^(?:http|ws)s?:$/;
/** An empty header is not sent. */
const NO_REFERRER = Object.freeze({ Referer: '' });

function isWorkspace(address: URL | null): boolean {
  return address?.hostname.replace(/\.$/, '') === LOCAL_HOST;
}

function isThisComputer(address: URL | null): boolean {
  return isWorkspace(address) || address?.hostname === 'localhost';
}

/** How the browser of a partition names itself to sites, where the engine has a name of its own. */
function userAgentOf(partition: string, engineAgent: string, platform: NodeJS.Platform): string {
  switch (partition) {
    // Here the person browses at will, and sites may know with what.
    case BROWSER_PARTITION:
      return engineAgent;
    // This site turns away every browser that it does not know.
    case WHATSAPP_PARTITION:
      return chromeAgent(engineAgent, platform);
    default:
      return engineAgent.replace(/ QtWebEngine\/\S+/, '');
  }
}

function chromeAgent(engineAgent: string, platform: NodeJS.Platform): string {
  const [, major = '134'] = /Chrome\/(\d+)/.exec(engineAgent) ?? [];
  const system =
    platform === 'darwin' ? 'Macintosh; Intel Mac OS X 10_15_7' : 'Windows NT 10.0; Win64; x64';
  return `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${major}.0.0.0 Safari/537.36`;
}
