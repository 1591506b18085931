import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import type { ShellPreferences } from '../application/application-options.ts';

/** The languages chosen in this run; the next one begins with the computer's own again. */
export function shellPreferences(): ShellPreferences {
  let shell: InterfaceLanguage | null = null;
  let workspace: InterfaceLanguage | null = null;
  return Object.freeze({
    shellLanguage: () => shell,
    workspaceLanguage: () => workspace,
    async recordShellLanguage(language: InterfaceLanguage) {
      shell = language;
    },
    async recordWorkspaceLanguage(language: InterfaceLanguage) {
      shell = language;
      workspace = language;
    },
  });
}
