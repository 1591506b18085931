/*
 * Offers buttons for an address that the view has not opened: one copies it, the other goes to its
 * encrypted form, in the view by the caller's `go` or, from the main window, in another browser.
 */
import type { PageBridge } from '../../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { succeeds } from '../../../../../src/shared/guarded.ts';
import { Act } from '../../desk/acts.tsx';
import { tell } from '../../desk/notices.tsx';
import { isMainWindow } from '../../program.ts';
import { texts } from '../../words.ts';
import { openInOwnBrowser } from '../own-programs.ts';

/** For whom wants to use an address elsewhere. */
export function CopyAddress({ address }: { readonly address: string }) {
  async function copy() {
    // A rejected write becomes false here, so the person is told of either outcome.
    const isCopied = await succeeds(navigator.clipboard.writeText(address));
    tell(isCopied ? texts.textCopied : texts.notDone);
  }
  return <Act name={texts.copyAddress} act={() => void copy()} />;
}

interface TryEncryptedProps {
  /** Begins with `http:`. */
  readonly address: string;
  readonly go: (address: string) => void;
  readonly program: PageBridge;
}

/** Most sites answer there too. */
export function TryEncrypted({ address, go, program }: TryEncryptedProps) {
  // Only the scheme at the start changes: an `http:` later in the address, say in its query,
  // stays.
  const encrypted = address.replace(/^http:/, 'https:');
  return (
    <>
      <Act name={texts.tryEncrypted} act={() => go(encrypted)} />
      {isMainWindow && (
        <Act name={texts.ownBrowser} act={() => void openInOwnBrowser(program, encrypted)} />
      )}
    </>
  );
}
