import type { Session } from '../../platform/sessions.ts';

/**
 * No words that are written here may travel for a dictionary's sake, so spelling is checked only
 * where the system brings a checker of its own.
 */
export function configureLocalSpellCheck(session: Session, platform: NodeJS.Platform): void {
  session.setSpellingLanguages(platform === 'darwin' ? LOCAL_SPELL_CHECK_LANGUAGES : []);
}

const LOCAL_SPELL_CHECK_LANGUAGES: readonly string[] = ['he', 'en-US', 'ar'];
