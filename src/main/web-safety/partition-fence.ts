import type { Session, Sessions } from '../../platform/sessions.ts';
import { LOCAL_HOST } from '../../shared/contracts/local-constants.ts';
import { BROWSER_PARTITION } from '../../shared/contracts/managed-browser.ts';
import { parseUrl } from './addresses.ts';
import { WHATSAPP_PARTITION } from './browser-partitions.ts';
import { buildChromeIdentity } from './chrome-identity.ts';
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
      setBrowserIdentity(session, platform);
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

/** Sets the user agent and the client hints that the pages of a session send to sites. */
function setBrowserIdentity(session: Session, platform: NodeJS.Platform): void {
  const engineAgent = session.userAgent();
  switch (session.partition) {
    // The session of the Browser, where the user opens any site. It keeps the engine's real name.
    case BROWSER_PARTITION:
      return;
    // This site rejects every browser that it does not know.
    case WHATSAPP_PARTITION: {
      const { userAgent, clientHints } = buildChromeIdentity(engineAgent, platform);
      session.setUserAgent(userAgent);
      session.setClientHints(clientHints);
      return;
    }
    default: {
      const agent = engineAgent.replace(/ QtWebEngine\/\S+/, '');
      if (agent !== engineAgent) session.setUserAgent(agent);
    }
  }
}
