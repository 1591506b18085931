import { CLIPBOARD_CHANNELS } from '../../../shared/contracts/shell-service-channels.ts';
import { text } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { sanitizeClipboardHtml, sanitizeClipboardRtf } from './clean-copies.ts';

const MAX_CLIPBOARD_HTML = 1_048_576;
const MAX_CLIPBOARD_RTF = 262_144;

/** Copies texts with their look, without anything in them that would run elsewhere. */
export function registerClipboardIpc({
  desktop: { channels, clipboard },
  isTrustedShellSender,
}: PageModuleGround): PageModule {
  function copy(
    channel: string,
    type: string,
    most: number,
    sanitize: (text: string) => string | null,
  ) {
    const isWithinLimit = text(most, { least: 0 });
    channels.on(channel, (event, value, plain) => {
      if (!isTrustedShellSender(event) || !isWithinLimit(value)) return;
      const clean = sanitize(value);
      if (clean === null) return;
      clipboard
        .write([
          { type, text: clean },
          ...(isWithinLimit(plain) ? [{ type: 'text/plain', text: plain }] : []),
        ])
        .catch(error => console.error(`[${channel}] clipboard write failed:`, error));
    });
  }
  copy(CLIPBOARD_CHANNELS.copyHtml, 'text/html', MAX_CLIPBOARD_HTML, sanitizeClipboardHtml);
  copy(CLIPBOARD_CHANNELS.copyRtf, 'text/rtf', MAX_CLIPBOARD_RTF, sanitizeClipboardRtf);
  return Object.freeze({ name: 'clipboard' });
}
