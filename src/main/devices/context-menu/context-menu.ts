/*
 * Attaches a context menu to the main window's page, if there is one, and to pages as they are
 * created. On a click the request goes to the row builder together with the acts defined here, and
 * the rows that come back are popped up. The one speaking program is shared by all pages, so
 * speech begun from one page ends when another begins.
 */
import type { Page } from '../../../platform/pages.ts';
import type { RunningProgram } from '../../../platform/programs.ts';
import { SHELL_WINDOW_PARTITION } from '../../../shared/contracts/local-constants.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { buildContextMenuTemplate } from './context-menu-rows.ts';

const SPEAKING_PROGRAM = '/usr/bin/say';

/** Gives every page a menu where the person clicks with the other button. */
export function registerContextMenu({ desktop, workspacePage }: PageModuleGround): PageModule {
  const { application, clipboard, menus, outside, pages, programs, windows } = desktop;
  const { platform } = application;
  const attached = new WeakSet<Page>();
  let speaking: RunningProgram | null = null;

  const stopSpeaking = () => speaking?.kill();
  const acts = {
    copyAddress(text: string) {
      clipboard
        .write([{ type: 'text/plain', text }])
        .catch(error => console.warn('[context-menu] copy link address failed:', error));
    },
    lookUp: (text: string) =>
      void outside.openAddress(`dict://${encodeURIComponent(text)}`).catch(() => {}),
    speak(text: string) {
      stopSpeaking();
      // The dashes end the options, so a selection that begins with a dash is still read as text.
      speaking = programs.start(SPEAKING_PROGRAM, ['--', text]);
      speaking.exitCode.catch(() => {});
    },
    stopSpeaking,
  };

  function attachContextMenu(page: Page) {
    // The cards have a menu of their own.
    if (attached.has(page) || page.session.partition === SHELL_WINDOW_PARTITION) return;
    // A page met twice would otherwise get two listeners and two menus for one click.
    attached.add(page);
    page.on('context-menu', at => {
      const rows = buildContextMenuTemplate(
        at,
        { platform, language: desktop.language() },
        { ...acts, correct: page.correct },
      );
      if (rows.length > 0) menus.popup(rows, windows.ofPage(page) ?? undefined);
    });
  }

  const main = workspacePage.getMainWindow();
  if (main !== null) attachContextMenu(main.page);
  pages.on('created', attachContextMenu);
  // Speech would otherwise go on reading the selection aloud after the lock.
  return Object.freeze<PageModule>({ name: 'context menu', lock: stopSpeaking });
}
