import { record } from '../../../../src/shared/strict-read.ts';
import { shownValue } from '../shown-value.ts';
import type { Player } from './player.ts';
import { isPlayedStation, isPlayerState, type PlayerState } from './player-state.ts';

const CHANNEL = 'radio';
const isPlay = record({ play: isPlayedStation });

/** The workspace's page plays for its other windows too, so that the music goes along when the radio moves. */
export function sharePlayer(player: Player): void {
  const channel = new BroadcastChannel(CHANNEL);
  const tell = () => channel.postMessage(player.state());
  player.onChange(tell);
  channel.onmessage = ({ data }) => {
    if (isPlay(data)) player.play(data.play);
    else if (data === 'stop') player.stop();
    else if (data === 'tell') tell();
  };
  // What the page played before it was loaded anew has ended.
  tell();
}

/** The player of the workspace's page, as another window has it. */
export function remotePlayer(): Player {
  const channel = new BroadcastChannel(CHANNEL);
  const state = shownValue<PlayerState>({ is: 'off' });
  channel.onmessage = ({ data }) => isPlayerState(data) && state.become(data);
  channel.postMessage('tell');
  return Object.freeze({
    state: state.now,
    onChange: state.onChange,
    play: ({ id, name }) => channel.postMessage({ play: { id, name } }),
    stop: () => channel.postMessage('stop'),
  });
}
