import { type Fields, isRecord } from '../../../../../shared/strict-read.ts';
import {
  BROWSER_PARTITION,
  WHATSAPP_PARTITION,
} from '../../../../web-safety/browser-partitions.ts';
import type { ChannelRules, RequestRule } from './channel-rule.ts';
import { keepNewest } from './newest.ts';

const VIEW_PARTITIONS_MAX = 2048;

/**
 * Remembers which embedded view shows which partition, and keeps the search out of the one whose
 * site has a search of its own.
 */
export function viewPartitionRules(): ChannelRules {
  const partitions = new Map<unknown, string>();

  function remember({ id, partition }: Fields) {
    const name = typeof partition === 'string' ? partition.trim() : BROWSER_PARTITION;
    if (typeof id !== 'string' || !/^persist:[A-Za-z0-9_.:-]{1,100}$/.test(name)) return;
    partitions.delete(id);
    partitions.set(id, name);
    keepNewest(partitions, VIEW_PARTITIONS_MAX);
  }

  const find: RequestRule = async ({ values: [id] }, run) =>
    partitions.get(id) === WHATSAPP_PARTITION ? { success: false, error: 'Invalid view' } : run();

  return {
    requests: {
      async 'managed-browser:create'({ values: [options] }, run) {
        const answer = await run();
        const isNew = isRecord(answer) && answer.success === true && answer.adopted !== true;
        if (isNew && isRecord(options)) remember(options);
        return answer;
      },
      async 'managed-browser:destroy'({ values: [id] }, run) {
        const answer = await run();
        if (isRecord(answer) && answer.success === true) partitions.delete(id);
        return answer;
      },
      'managed-browser:find-in-page': find,
      'managed-browser:stop-find-in-page': find,
    },
  };
}
