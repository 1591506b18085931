import { notifications } from '../../../shared/contracts/page-bridge/service-families.ts';
import { safely } from '../../../shared/guarded.ts';
import { isBoolean, isFiniteNumber, isRecord } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { badgeIcons } from './badge-icon.ts';

/** Shows how much waits for the person on the program's icon, where the system has a place for it. */
export function registerBadgeIpc({
  desktop: { application, channels },
  workspacePage,
}: PageModuleGround): PageModule {
  /** What waits for the person, as the workspace's page last told it. */
  let counts = NOTHING;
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
    if (update === null) return;
    // What the update leaves out stays.
    counts = { ...counts, ...update };
    show(COUNTED.reduce((sum, name) => sum + counts[name], 0));
  });
  channels.answer(notifications.updateBadgeCount, (_, value) => {
    const count = normalizeBadgeCount(value);
    if (count !== null) show(count);
  });
  // Covered or gone, the page has nothing waiting that anybody should hear of.
  return Object.freeze<PageModule>({
    name: 'badge',
    refuseWaiting() {
      counts = NOTHING;
    },
  });
}

const MAX_BADGE_COUNT = 999_999;
const COUNTED = ['emails', 'teams', 'whatsapp', 'reminders', 'tasks'] as const;

type Counts = Readonly<Record<(typeof COUNTED)[number], number>>;

const NOTHING: Counts = { emails: 0, teams: 0, whatsapp: 0, reminders: 0, tasks: 0 };

/** Null when one of its counts is none: nothing of it holds then. */
function normalizeTrayCounts(value: unknown): Partial<Counts> | null {
  if (!isRecord(value)) return null;
  const { onCall } = value;
  if (onCall !== undefined && !isBoolean(onCall)) return null;
  const given = COUNTED.filter(name => value[name] !== undefined);
  const counts = given.map(name => [name, normalizeBadgeCount(value[name])] as const);
  if (counts.some(([, count]) => count === null)) return null;
  return Object.fromEntries(counts);
}

function normalizeBadgeCount(value: unknown): number | null {
  return isFiniteNumber(value) ? Math.min(MAX_BADGE_COUNT, Math.max(0, Math.trunc(value))) : null;
}
