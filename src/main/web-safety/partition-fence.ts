import type { PeerJudge, Session, Sessions } from '../../platform/sessions.ts';
import { LOCAL_HOST } from '../../shared/contracts/local-constants.ts';
import { parseUrl } from './addresses.ts';
import { userAgentOf } from './browser-identity.ts';
import { type ScreeningRules, screenFilterRequest } from './request-screening.ts';
import type { UserPartitions } from './user-partitions.ts';

export interface PartitionFence {
  /**
   * Before any view of the partition is made: keeps its pages from what the person is not to meet,
   * and from this computer and its network. Nothing happens for a partition that is not kept.
   */
  applyFilterToPartition(partition: string): void;
}

interface PartitionFencePorts {
  readonly sessions: Pick<Sessions, 'fromPartition'>;
  readonly partitions: Pick<UserPartitions, 'recordUserPartition'>;
  readonly siteFilter: ScreeningRules;
  readonly admitsPeer: PeerJudge;
  readonly platform: NodeJS.Platform;
}

export function createPartitionFence({
  sessions,
  partitions,
  siteFilter,
  admitsPeer,
  platform,
}: PartitionFencePorts): PartitionFence {
  const fenced = new Set<Session>();

  return Object.freeze({
    applyFilterToPartition(partition: string) {
      if (!partition.startsWith('persist:')) return;
      partitions.recordUserPartition(partition);
      const session = sessions.fromPartition(partition);
      if (fenced.has(session)) return;
      fenced.add(session);
      session.setPeerJudge(admitsPeer);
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
