import type { Display } from '../../platform/displays.ts';
import type { Bounds } from '../../platform/windows.ts';

/** Displays that stand beside each other, and what a window across all of them may cover. */
export interface DisplayRow {
  readonly displays: readonly Display[];
  /** As wide as all together, and as high as the part that all have. */
  readonly workAreaRect: Bounds;
  readonly fullRect: Bounds;
}

/** From the uppermost row down. */
export function groupDisplaysByRow(displays: readonly Display[]): readonly DisplayRow[] {
  const rows: Display[][] = [];
  for (const display of [...displays].sort((a, b) => a.workArea.y - b.workArea.y)) {
    const row = rows.find(members => members.every(member => isBeside(member, display)));
    if (row === undefined) rows.push([display]);
    else row.push(display);
  }
  return rows.map(row => ({
    displays: row,
    workAreaRect: across(row.map(({ workArea }) => workArea)),
    fullRect: across(row.map(({ bounds }) => bounds)),
  }));
}

function isBeside({ workArea: a }: Display, { workArea: b }: Display): boolean {
  return a.y < b.y + b.height && a.y + a.height > b.y;
}

function across(areas: readonly Bounds[]): Bounds {
  const x = Math.min(...areas.map(area => area.x));
  const y = Math.max(...areas.map(area => area.y));
  const width = Math.max(...areas.map(area => area.x + area.width)) - x;
  const height = Math.min(...areas.map(area => area.y + area.height)) - y;
  return { x, y, width, height };
}
