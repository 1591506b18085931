import {
  isFiniteNumber,
  listOf,
  nullable,
  oneOf,
  record,
  text,
} from '../../../../src/shared/strict-read.ts';
import { shownValue } from '../shown-value.ts';
import type { Download, Downloads } from './downloads.ts';

const CHANNEL = 'downloads';
const areDownloads = listOf(
  record({
    id: text(120),
    name: text(255),
    received: isFiniteNumber,
    total: isFiniteNumber,
    secondsLeft: nullable(isFiniteNumber),
    state: oneOf(['running', 'kept', 'interrupted', 'blocked-too-large']),
  }),
);
const isCancel = record({ cancel: text(120) });
const isTryAgain = record({ tryAgain: text(120) });

/** The program tells the workspace's page alone, also of what begins in its other windows. */
export function shareDownloads(downloads: Downloads): void {
  const channel = new BroadcastChannel(CHANNEL);
  const tell = () => channel.postMessage(downloads.all());
  downloads.onChange(tell);
  channel.onmessage = ({ data }) => {
    if (isCancel(data)) downloads.cancel(data.cancel);
    else if (isTryAgain(data)) void downloads.tryAgain(data.tryAgain);
    else if (data === 'tell') tell();
  };
}

/** The downloads of the workspace's page, as another window has them. */
export function remoteDownloads(): Downloads {
  const channel = new BroadcastChannel(CHANNEL);
  const downloads = shownValue<readonly Download[]>([]);
  channel.onmessage = ({ data }) => areDownloads(data) && downloads.become(data);
  channel.postMessage('tell');
  return Object.freeze({
    all: downloads.now,
    onChange: downloads.onChange,
    cancel: (id: string) => channel.postMessage({ cancel: id }),
    async tryAgain(id: string) {
      channel.postMessage({ tryAgain: id });
      return true;
    },
    progress: () => null,
  });
}
