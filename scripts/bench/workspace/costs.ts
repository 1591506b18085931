/** What one piece of work took, beside what the disk alone needs for the like of it. */
export interface Cost {
  readonly name: string;
  readonly ms: number;
  readonly diskMs: number;
}

/** A line for each piece of work, with a column for each workspace. */
export function printCosts(workspaces: Readonly<Record<string, readonly Cost[]>>): void {
  const names = new Set(Object.values(workspaces).flatMap(costs => costs.map(({ name }) => name)));
  const print = (name: string, cells: readonly string[]) =>
    console.log([name.padEnd(16), ...cells.map(cell => cell.padStart(26))].join(''));
  print('times the disk', Object.keys(workspaces));
  for (const name of names) {
    const costs = Object.values(workspaces).map(costs => costs.find(cost => cost.name === name));
    print(name, costs.map(cellOf));
  }
}

function cellOf(cost: Cost | undefined): string {
  if (!cost) return '';
  return `${(cost.ms / cost.diskMs).toFixed(2)} (${time(cost.ms)} / ${time(cost.diskMs)})`;
}

function time(ms: number): string {
  return ms < 100 ? `${ms.toFixed(1)} ms` : `${(ms / 1000).toFixed(1)} s`;
}
