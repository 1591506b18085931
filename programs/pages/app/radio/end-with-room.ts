import type { Desk } from '../desk/desk.ts';
import type { Elsewhere } from '../panels/elsewhere.ts';
import type { Player } from './player.ts';

/** The music goes on below other windows, but not once the radio is closed, wherever it stood. */
export function endWithRoom(player: Player, desk: Desk, elsewhere: Elsewhere): void {
  const look = () => {
    const isOnDesk = desk.windows().some(({ room }) => room === 'radio');
    if (!isOnDesk && !elsewhere.holds('radio')) player.stop();
  };
  desk.onChange(look);
  elsewhere.onChange(look);
}
