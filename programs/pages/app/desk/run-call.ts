import type { ShellAnswer } from '../../../../src/shared/contracts/local-shell-contract.ts';
import { texts } from '../words.ts';
import { tell } from './notices.tsx';

/**
 * Most calls take the page away, so only what did not happen needs words, and `begun` where the person may
 * be asked about a page first.
 */
export async function run(call: () => Promise<ShellAnswer | undefined>, begun = ''): Promise<void> {
  const answer = await call().catch(() => undefined);
  if (answer?.ok) tell(begun);
  else tellRefusal(answer?.code);
}

export function tellRefusal(code: string | undefined) {
  if (code === 'LOCAL_SHELL_BUSY') tell(texts.busy);
  // Without a code a lock keeps the call back, and the person sees it.
  else if (code !== undefined && code !== 'LOCAL_SHELL_CANCELLED') tell(texts.notDone);
}
