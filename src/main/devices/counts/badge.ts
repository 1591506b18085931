import { notifications } from '../../../shared/contracts/page-bridge/service-families.ts';
import { safely } from '../../../shared/guarded.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { badgeIcons } from './badge-icon.ts';
import { createTrayCounts, normalizeBadgeCount, normalizeTrayCounts } from './tray-counts.ts';

/** Shows how much waits for the person on the program's icon, where the system has a place for it. */
export function registerBadgeIpc({
  desktop: { application, channels },
  workspacePage,
}: PageModuleGround): PageModule {
  const counts = createTrayCounts();
  const createBadgeIcon = badgeIcons(workspacePage);
  let shown = 0;

  async function overlay(count: number) {
    const window = workspacePage.getMainWindow();
    if (window === null) return;
    if (count === 0) return window.setOverlay(null, '');
    const icon = await createBadgeIcon(count);
    // While it was drawn the page may have told a newer number.
    if (icon === null || shown !== count) return;
    safely(() => window.setOverlay(icon, `${count} unread`), undefined);
  }

  function show(count: number) {
    shown = count;
    if (application.platform === 'darwin') application.setBadge(count);
    else if (application.platform === 'win32') void overlay(count);
  }

  channels.answer(notifications.updateTrayBadge, (_, value) => {
    const update = normalizeTrayCounts(value);
    if (update !== null) show(counts.updateTrayBadge(update));
  });
  channels.answer(notifications.updateBadgeCount, (_, value) => {
    const count = normalizeBadgeCount(value);
    if (count !== null) show(count);
  });
  // Covered or gone, the page has nothing waiting that anybody should hear of.
  return Object.freeze<PageModule>({ name: 'badge', refuseWaiting: counts.reset });
}
