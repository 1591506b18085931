import {
  type GlobalShortcut,
  navigation,
} from '../../shared/contracts/page-bridge/shell-families.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';

const APP_SHORTCUT_KEYS = {
  Y: 'show-crm',
  N: 'new-email',
  T: 'new-task',
  M: 'toggle-meeting-recording',
  S: 'toggle-softphone',
  D: 'go-dashboard',
  G: 'global-search',
  K: 'command-palette',
  B: 'toggle-dock',
};

/** Tells the workspace's page which keys belong to which action. */
export function registerShortcutsIpc({
  desktop: { application, channels },
}: PageModuleGround): PageModule {
  const { platform } = application;
  const shortcuts = getEffectiveGlobalShortcuts(platform);
  channels.answer(navigation.getGlobalShortcuts, () => ({ platform, shortcuts }));
  return Object.freeze({ name: 'shortcuts' });
}

/** None is bound with the computer here, where it would be taken from every other program. */
function getEffectiveGlobalShortcuts(platform: NodeJS.Platform): readonly GlobalShortcut[] {
  const isMac = platform === 'darwin';
  const keys = isMac ? 'Control+Alt+' : 'CommandOrControl+Shift+';
  return [
    ...Object.entries(APP_SHORTCUT_KEYS).map(([key, action]) => ({
      action,
      accelerator: keys + key,
      registered: false,
    })),
    { action: 'toggle-fullscreen', accelerator: isMac ? null : 'F11', registered: false },
  ];
}
