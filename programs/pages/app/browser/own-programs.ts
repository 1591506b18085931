import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { tell } from '../desk/notices.tsx';
import { isMainWindow } from '../program.ts';
import { texts } from '../words.ts';

/**
 * Hands an address to the person's own browser, mail or phone program; they are asked about the last
 * two. False: none took it. The program does it for the workspace's own window alone.
 */
export function openOutside(program: PageBridge) {
  return async (address: string): Promise<boolean> => {
    if (!isMainWindow) return false;
    try {
      return (await program.openExternalUrl(address)) !== undefined;
    } catch (error) {
      // The person would rather not.
      return error instanceof Error && error.message.includes('EXTERNAL_OPEN_DENIED');
    }
  };
}

export async function openInOwnBrowser(program: PageBridge, address: string): Promise<void> {
  if (!(await openOutside(program)(address))) tell(texts.notDone);
}
