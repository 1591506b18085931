import { kelvora } from '../program.ts';

/** Null: the computer does not let the program hear. Then macOS would record nothing but silence. */
export async function openMicrophone(): Promise<MediaStream | null> {
  const mayHear = (await kelvora?.media.requestAccess('microphone')) ?? true;
  return mayHear ? navigator.mediaDevices.getUserMedia({ audio: true }) : null;
}

/**
 * With what the person says to it, where there is a microphone. Null: the computer does not let the
 * program see the screen.
 */
export async function openScreen(): Promise<MediaStream | null> {
  if ((await kelvora?.media.getAccessStatus('screen')) === 'denied') return null;
  const screen = await navigator.mediaDevices.getDisplayMedia({ video: true });
  const voice = await openMicrophone().catch(() => null);
  return new MediaStream([...screen.getTracks(), ...(voice?.getTracks() ?? [])]);
}
