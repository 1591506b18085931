/*
 * Lets several windows show one list of downloads. `shareDownloads` offers the list on a channel
 * and carries out the requests that come back, while `remoteDownloads` builds an object of the
 * same shape whose acts are only messages.
 */
import {
  isFiniteNumber,
  listOf,
  nullable,
  oneOf,
  record,
  text,
} from '../../../../src/shared/strict-read.ts';
import { remoteState, shareState } from '../shared-state.ts';
import type { Downloads } from './downloads.ts';

const CHANNEL = 'downloads';
const areDownloads = listOf(
  record({
    id: text(120),
    name: text(255),
    received: isFiniteNumber,
    total: isFiniteNumber,
    secondsLeft: nullable(isFiniteNumber),
    state: oneOf(['running', 'kept', 'interrupted', 'lost', 'blocked-too-large']),
  }),
);
const isCancel = record({ cancel: text(120) });
const isTryAgain = record({ tryAgain: text(120) });

/** The program tells the workspace's page alone, also of what begins in its other windows. */
export function shareDownloads({ all, onChange, cancel, tryAgain }: Downloads): void {
  shareState(CHANNEL, { now: all, onChange }, asked => {
    if (isCancel(asked)) cancel(asked.cancel);
    else if (isTryAgain(asked)) void tryAgain(asked.tryAgain);
  });
}

/** The downloads of the workspace's page, as another window has them. */
export function remoteDownloads(): Downloads {
  // A list with even one malformed entry is refused as a whole.
  const read = (told: unknown) => (areDownloads(told) ? told : null);
  const { now, onChange, ask } = remoteState(CHANNEL, read, []);
  return Object.freeze({
    all: now,
    onChange,
    cancel: (id: string) => ask({ cancel: id }),
    // Resolves to true as soon as the request is sent; whether the download really began again
    // shows only in the list.
    async tryAgain(id: string) {
      ask({ tryAgain: id });
      return true;
    },
    progress: () => null,
  });
}
