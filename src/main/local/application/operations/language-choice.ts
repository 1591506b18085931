import { isInterfaceLanguage } from '../../../../shared/interface-language.ts';
import type { ApplicationCore } from '../application-core.ts';
import type { DocumentsFlow } from '../documents-flow.ts';

/** The language of the shell, chosen by the person or followed from the workspace's page. */
export function languageChoice(
  { store, options }: ApplicationCore,
  documents: Pick<DocumentsFlow, 'refresh'>,
) {
  const { settings } = options;
  return Object.freeze({
    chooseLanguage(language: unknown): void {
      if (!isInterfaceLanguage(language) || language === store.current().language) return;
      // First of all: whoever hears of the new state may load a page in the kept language.
      settings.recordShellLanguage(language).catch(() => {});
      store.set({ language });
      documents.refresh();
    },

    async followPageLanguage(language: unknown): Promise<void> {
      if (!isInterfaceLanguage(language)) return;
      const kept = [settings.workspaceLanguage(), settings.shellLanguage()];
      const isNew = kept.some(one => one !== language);
      // First here too.
      const recorded = isNew ? settings.recordWorkspaceLanguage(language) : null;
      if (language !== store.current().language) store.set({ language });
      await recorded;
    },
  });
}
