import { safely } from '../../shared/guarded.ts';
import {
  type Fields,
  type Guard,
  isRecord,
  listOf,
  readMembers,
  text,
  whole,
} from '../../shared/strict-read.ts';

const MAX_HANDOFF_JSON_BYTES = 65_536;
const MAX_HANDOFF_TABS = 32;

const TAB = {
  nativeHostId: text(120, { pattern: /^[A-Za-z0-9_.:-]+$/ }),
  url: text(4096),
};
const DETAILS: readonly (readonly [name: string, isDetail: Guard<string>])[] = [
  ['title', text(512, { least: 0 })],
  ['displayUrl', text(4096, { least: 0 })],
  ['favicon', text(2048, { least: 0 })],
];
const isWhole = whole(Number.MIN_SAFE_INTEGER);
const isTab: Guard<Fields> = (value): value is Fields => readMembers(value, TAB) !== null;
const areTabs = listOf(isTab, MAX_HANDOFF_TABS);

/** The pages from outside that a panel showed, for the workspace to go on with; null on any doubt. */
export function normalizeBrowserHandoff(value: unknown) {
  if (!isRecord(value) || !isShortJson(value, MAX_HANDOFF_JSON_BYTES)) return null;
  const { tabs, activeIndex } = value;
  if (!areTabs(tabs) || tabs.length === 0) return null;
  const last = tabs.length - 1;
  return {
    tabs: tabs.map(tab => ({ ...readMembers(tab, TAB), ...detailsOf(tab) })),
    activeIndex: isWhole(activeIndex) ? Math.min(last, Math.max(0, activeIndex)) : 0,
  };
}

/** A tab without its picture is still a tab. */
function detailsOf(tab: Fields): Fields {
  return Object.fromEntries(
    DETAILS.filter(([name, isDetail]) => isDetail(tab[name])).map(([name]) => [name, tab[name]]),
  );
}

/** Counted in UTF-16 code units; what no JSON says is none. */
export function isShortJson(value: unknown, most: number): boolean {
  const json = safely<string | undefined>(() => JSON.stringify(value), undefined);
  return json !== undefined && json.length <= most;
}
