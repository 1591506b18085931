/*
 * Answers the page's two copy calls through one shared handler. The HTML and the RTF call differ
 * only in type, size limit and cleaner, and a value reaches the clipboard only after its cleaner
 * has returned text for it.
 */
import type { PageCall } from '../../../shared/contracts/page-bridge/page-call.ts';
import { clipboard as calls } from '../../../shared/contracts/page-bridge/service-families.ts';
import { text } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { sanitizeClipboardHtml, sanitizeClipboardRtf } from './clean-copies.ts';

const MAX_CLIPBOARD_HTML = 1_048_576;
const MAX_CLIPBOARD_RTF = 262_144;

/** Copies texts with their look, without anything in them that would run elsewhere. */
export function registerClipboardIpc({
  desktop: { channels, clipboard },
}: PageModuleGround): PageModule {
  function copy(
    call: PageCall<(value: string, plain?: string) => void, number>,
    type: string,
    most: number,
    sanitize: (text: string) => string | null,
  ) {
    const isWithinLimit = text(most, { least: 0 });
    channels.answer(call, (_, value, plain) => {
      // Measured before cleaning, so an overlong value costs no work and leaves the clipboard as
      // it was. An overlong plain text is merely left out below.
      if (!isWithinLimit(value)) return;
      const clean = sanitize(value);
      // Null means the text was still changing after the cleaner's last round.
      if (clean === null) return;
      clipboard
        .write([
          { type, text: clean },
          ...(isWithinLimit(plain) ? [{ type: 'text/plain', text: plain }] : []),
        ])
        .catch(error => console.error(`[${call.channel}] clipboard write failed:`, error));
    });
  }
  copy(calls.copyHTML, 'text/html', MAX_CLIPBOARD_HTML, sanitizeClipboardHtml);
  copy(calls.copyRTF, 'text/rtf', MAX_CLIPBOARD_RTF, sanitizeClipboardRtf);
  return Object.freeze({ name: 'clipboard' });
}
