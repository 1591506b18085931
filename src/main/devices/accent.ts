/*
 * Gives pages the system's accent colour as six hex digits, on request and whenever it changes.
 * Both ways use the same read, so they share one format and one fallback.
 */
import { appearance } from '../../shared/contracts/page-bridge/service-families.ts';
import { safely } from '../../shared/guarded.ts';
import { settledStep } from '../../shared/timers.ts';
import { tellPageNow } from '../main-window/workspace-page.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';

const FALLBACK_ACCENT_HEX = '6366F1';
const ACCENT_PLATFORMS: readonly NodeJS.Platform[] = ['win32', 'darwin'];
/** A Mac tells of one choice several times, before it has wholly changed. */
const MAC_ACCENT_READ_DELAY_MS = 100;

export function registerAccentIpc({
  desktop: { accent, application, channels },
  workspacePage,
  clock,
}: PageModuleGround): PageModule {
  const { platform } = application;
  const read = () => getAccentHex(platform, accent.colour);
  // Reads when it runs, not when the change was announced, so the delayed step on a Mac sends the
  // colour as it is by then.
  const tell = () => tellPageNow(workspacePage, appearance.onAccentChange, read());
  const telling = settledStep(clock, MAC_ACCENT_READ_DELAY_MS, tell);

  channels.answer(appearance.getAccent, read);
  accent.on('changed', () => (platform === 'darwin' ? telling.later() : tell()));
  // Cancelling drops a Mac announcement that is still waiting.
  return Object.freeze<PageModule>({ name: 'accent colour', dispose: telling.cancel });
}

/** Six upper-case digits; the system's colour has its alpha behind them. */
function getAccentHex(platform: NodeJS.Platform, systemColour: () => string): string {
  const told = ACCENT_PLATFORMS.includes(platform) ? safely(systemColour, '') : '';
  // Takes the first six digits: '0078d4ff' gives '0078D4'. A leading '#' or too few digits gives
  // the fallback, as does a platform outside the list.
  return /^[\da-f]{6}/i.exec(told)?.[0].toUpperCase() ?? FALLBACK_ACCENT_HEX;
}
