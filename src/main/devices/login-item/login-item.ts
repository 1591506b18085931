import type { LoginItem, LoginItems } from '../../../platform/login-items.ts';
import type { ProgramCommand } from '../../../platform/relaunch.ts';

/** What a start by the login item has in its arguments. */
export const START_HIDDEN_SWITCH = '--kelvora-local-start-hidden';

/** What the computer would open at a sign-in. */
export interface LoginPlace {
  readonly platform: NodeJS.Platform;
  readonly command: ProgramCommand;
  readonly appId: string;
  readonly packaged: boolean;
}

/** What the computer says of opening the program when the person signs in to it. */
export interface LoginItemAnswer {
  readonly on: boolean;
  /** macOS waits for the person's word in its own settings. */
  readonly needsApproval: boolean;
}

export const NOT_OFFERED: LoginItemAnswer = Object.freeze({ on: false, needsApproval: false });

export function loginItemOffered({ packaged, platform }: LoginPlace): boolean {
  return packaged && (platform === 'win32' || platform === 'darwin');
}

/** Off also where the computer does not say. */
export async function readLoginItem(items: LoginItems, place: LoginPlace) {
  const state = await stateOf(items, place);
  if (state === null) return NOT_OFFERED;
  const { on, onOtherwise, needsApproval } = state;
  return Object.freeze({ on: on || onOtherwise, needsApproval });
}

/** Answers what the computer says afterwards, whatever it was asked for. */
export async function writeLoginItem(items: LoginItems, place: LoginPlace, on: boolean) {
  if (!loginItemOffered(place)) return NOT_OFFERED;
  await items.set(itemOf(place), on).catch(() => {});
  return readLoginItem(items, place);
}

/** An entry of an older version opens the program with a window. */
export async function loginItemLacksTheArgument(items: LoginItems, place: LoginPlace) {
  return place.platform === 'win32' && (await stateOf(items, place))?.onOtherwise === true;
}

/** Whether this run is to stay in the background until the person asks for it. */
export function startedWithTheComputer({
  chosen,
  place,
  argv,
}: {
  /** The person wants the program opened at login. */
  readonly chosen: boolean;
  readonly place: LoginPlace;
  readonly argv: readonly string[];
}): boolean {
  return chosen && loginItemOffered(place) && argv.includes(START_HIDDEN_SWITCH);
}

async function stateOf(items: LoginItems, place: LoginPlace) {
  return loginItemOffered(place) ? items.read(itemOf(place)).catch(() => null) : null;
}

function itemOf({ command, appId }: LoginPlace): LoginItem {
  return { name: appId, command, args: [START_HIDDEN_SWITCH] };
}
