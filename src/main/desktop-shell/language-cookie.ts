/*
 * Picks the first supported language that its readers give and stores it as a session cookie,
 * waiting only briefly so that page loads can go on.
 */
import type { Session } from '../../platform/sessions.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import { type Log, safely } from '../../shared/guarded.ts';
import { type InterfaceLanguage, isInterfaceLanguage } from '../../shared/interface-language.ts';
import { type Clock, within } from '../../shared/timers.ts';

const LANGUAGE_COOKIE = 'app_language';
const LANGUAGE_COOKIE_WAIT_MS = 1000;

/** Tells the workspace's pages in which language to write, before they load, and answers it; never fails. */
export async function setLanguageCookie(ports: {
  readonly pageSession: Session;
  /** The first that gives a language counts. */
  readonly languages: readonly (() => unknown)[];
  readonly clock: Clock;
  readonly log: Log;
}): Promise<InterfaceLanguage | undefined> {
  const { pageSession, clock } = ports;
  // Every reader runs, even after a match; one that throws counts as null, so the next in order
  // decides.
  const value = ports.languages.map(read => safely(read, null)).find(isInterfaceLanguage);
  // A cookie from an earlier call stays as it was.
  if (value === undefined) return undefined;
  const tell = (code: string) => ports.log(`local-shell language cookie: ${code}`);
  try {
    const setting = pageSession.cookies.set({
      url: `${LOCAL_ORIGIN}/`,
      name: LANGUAGE_COOKIE,
      value,
      secure: true,
      sameSite: 'strict',
    });
    // After 1000 ms the wait ends, but the write is not cancelled and may still land.
    const { end } = await within(setting, LANGUAGE_COOKIE_WAIT_MS, { clock });
    if (end === 'late') tell('LOCAL_LANGUAGE_COOKIE_LATE');
  } catch {
    tell('LOCAL_LANGUAGE_COOKIE_NOT_SET');
  }
  // Given even if the cookie came late or failed; the shell later compares it with the wanted
  // language.
  return value;
}
