import { isFiniteNumber, isRecord } from '../../../shared/strict-read.ts';

export type RefuseSetting = (setting: string) => never;

/** Throws an error that names the refused setting, never its value. */
export function refusingSettings(name: string, code: string, what: string): RefuseSetting {
  return setting => {
    const message = `The ${what} setting "${setting}" is missing or not in the expected form.`;
    throw Object.assign(new Error(message), { name, code, setting });
  };
}

/** The least and the most that each may be set to. */
export type Ranges<Name extends string> = Readonly<Record<Name, readonly [number, number]>>;

/** Takes the given members in place of the defaults, each within its range; `refuse` throws. */
export function resolveTiming<Name extends string>(
  given: unknown,
  defaults: Readonly<Record<Name | 'backoffBaseMs' | 'backoffCapMs', number>>,
  ranges: Ranges<Name>,
  refuse: RefuseSetting,
): Readonly<Record<Name, number>> {
  if (given !== undefined && !isRecord(given)) refuse('timing');
  const timing: Record<keyof typeof defaults, number> = { ...defaults };
  const isName = (name: string): name is Name => Object.hasOwn(ranges, name);
  for (const [name, amount] of Object.entries(given ?? {})) {
    if (!isName(name) || !isFiniteNumber(amount)) return refuse(`timing.${name}`);
    const [least, most] = ranges[name];
    if (amount < least || amount > most) refuse(`timing.${name}`);
    timing[name] = amount;
  }
  if (timing.backoffBaseMs > timing.backoffCapMs) refuse('timing');
  return Object.freeze(timing);
}
