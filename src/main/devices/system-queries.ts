import {
  appearance,
  spelling,
  system,
} from '../../shared/contracts/page-bridge/service-families.ts';
import { safely } from '../../shared/guarded.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';

/** What the workspace's page asks about the person's presence and the computer's power. */
export function registerSystemIpc({
  desktop: { application, channels, presence, variable },
}: PageModuleGround): PageModule {
  const neverIdle = isE2eIdleLockSuppressionEnabled(variable, application.packaged);
  channels.answer(system.getSystemIdleTime, () =>
    neverIdle ? 0 : safely(presence.idleSeconds, 0),
  );
  channels.answer(system.getPowerState, () => ({ onBattery: presence.isOnBattery() }));
  return Object.freeze({ name: 'system' });
}

/** Pages have one look here, whatever the computer's own is. */
export function registerThemeIpc({ desktop: { channels } }: PageModuleGround): PageModule {
  channels.answer(appearance.getSystemTheme, () => 'light');
  return Object.freeze({ name: 'theme' });
}

export function registerSpellcheckIpc({
  desktop: { application, channels, windows },
}: PageModuleGround): PageModule {
  channels.answer(spelling.setSpellCheckLanguages, ({ sender }, asked) => {
    // A Mac's own checker knows what the person writes.
    if (application.platform === 'darwin') return;
    if (!Array.isArray(asked)) {
      console.warn('[spellcheck] ignored set-languages — payload is not an array', asked);
      return;
    }
    const languages = asked.filter(code => typeof code === 'string' && code !== '');
    if (languages.length === 0 || windows.ofPage(sender) === null) return;
    try {
      sender.session.setSpellingLanguages(languages);
    } catch (error) {
      console.warn('[spellcheck] setSpellCheckerLanguages threw', error);
    }
  });
  return Object.freeze({ name: 'spelling' });
}

/** For a test's own run alone, with an account and a profile of its own. */
export function isE2eIdleLockSuppressionEnabled(
  variable: PageModuleGround['desktop']['variable'],
  packaged: boolean,
): boolean {
  const isGiven = (name: Parameters<typeof variable>[0]) => (variable(name) ?? '').trim() !== '';
  return (
    !packaged &&
    variable('DESKTOP_E2E_DISABLE_IDLE_LOCK') === '1' &&
    isGiven('DESKTOP_E2E_AUTH_STATE_PATH') &&
    isGiven('DESKTOP_E2E_USER_DATA_DIR')
  );
}
