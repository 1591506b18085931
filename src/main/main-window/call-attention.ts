import type { Application } from '../../platform/application.ts';
import type { Window } from '../../platform/windows.ts';

/** An incoming call draws the eye to the program, until the person comes or it has ended. */
export function callAttention({ platform, bounce }: Pick<Application, 'platform' | 'bounce'>) {
  let end: (() => void) | null = null;

  return (window: Window | null, isWanted: boolean): void => {
    if (!isWanted) {
      end?.();
      end = null;
    } else if (platform === 'darwin') end ??= bounce();
    else if (window !== null) {
      window.flashFrame(true);
      end = () => {
        if (!window.isDestroyed()) window.flashFrame(false);
      };
    }
  };
}
