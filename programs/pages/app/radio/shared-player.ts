import { record } from '../../../../src/shared/strict-read.ts';
import { remoteState, shareState } from '../shared-state.ts';
import type { Player } from './player.ts';
import { isPlayedStation, isPlayerState, type PlayerState } from './player-state.ts';

const CHANNEL = 'radio';
const isPlay = record({ play: isPlayedStation });

/** The workspace's page plays for its other windows too, so that the music goes along when the radio moves. */
export function sharePlayer({ state, onChange, play, stop }: Player): void {
  shareState(CHANNEL, { now: state, onChange }, asked => {
    if (isPlay(asked)) play(asked.play);
    else if (asked === 'stop') stop();
  });
}

/** The player of the workspace's page, as another window has it. */
export function remotePlayer(): Player {
  const read = (told: unknown) => (isPlayerState(told) ? told : null);
  const { now, onChange, ask } = remoteState<PlayerState>(CHANNEL, read, { is: 'off' });
  return Object.freeze({
    state: now,
    onChange,
    play: ({ id, name }) => ask({ play: { id, name } }),
    stop: () => ask('stop'),
  });
}
