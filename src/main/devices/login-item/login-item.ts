import type { LoginItem, LoginItems } from '../../../platform/login-items.ts';
import type { ProgramCommand } from '../../../platform/relaunch.ts';
import type { Log } from '../../../shared/guarded.ts';
import { serialQueue } from '../../../shared/queues.ts';
import { isBoolean } from '../../../shared/strict-read.ts';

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

/** The one object that reads and writes the login item; the menu and the page both come here. */
export type LoginItemOwner = ReturnType<typeof createLoginItemOwner>;

interface LoginItemOwnerOptions {
  readonly items: LoginItems;
  readonly place: LoginPlace;
  /** Keeps what the person asked for, whatever the computer made of it. */
  readonly record: (on: boolean) => Promise<void>;
  readonly openAddress: (address: string) => Promise<void>;
  /** `current` may answer something else now. */
  readonly changed: () => void;
  readonly log: Log;
}

const APPROVAL_PAGE = 'x-apple.systempreferences:com.apple.LoginItems-Settings.extension';

export function createLoginItemOwner(options: LoginItemOwnerOptions) {
  const { items, place, record, openAddress, changed, log } = options;
  const tell = (what: string) => log(`open at login: ${what}`);
  const isOffered = loginItemOffered(place);
  // The answer to a choice must not be overtaken by that to an earlier question.
  const asked = serialQueue();
  let last = false;

  async function readNow(): Promise<LoginItemAnswer> {
    const answer = await readLoginItem(items, place);
    if (answer.on !== last) {
      last = answer.on;
      tellChanged();
    }
    return answer;
  }

  function tellChanged() {
    try {
      changed();
    } catch {
      tell('LOCAL_LOGIN_ITEM_CHANGE_NOT_TOLD');
    }
  }

  function keep(on: boolean) {
    record(on).catch(() => tell('LOCAL_LOGIN_ITEM_CHOICE_NOT_KEPT'));
  }

  async function openApprovalPage() {
    if (!isOffered || place.platform !== 'darwin') return;
    await openAddress(APPROVAL_PAGE).catch(() => tell('LOCAL_LOGIN_ITEMS_PAGE_NOT_OPENED'));
  }

  async function begin() {
    if (await loginItemLacksTheArgument(items, place)) {
      const { on } = await writeLoginItem(items, place, true);
      tell(`an entry without the hidden start was written again, the computer says ${word(on)}`);
      if (on) keep(true);
    }
    await readNow();
  }

  async function chooseNow(on: boolean) {
    const answer = await writeLoginItem(items, place, on);
    last = answer.on;
    const waits = answer.needsApproval ? ' (waiting for approval)' : '';
    tell(`asked ${word(on)}, the computer says ${word(answer.on)}${waits}`);
    if (on && answer.needsApproval) void openApprovalPage();
    keep(on);
    tellChanged();
    return answer;
  }

  if (isOffered) void asked.run(begin);
  return Object.freeze({
    /** False where the program cannot be opened so: then nothing here does anything. */
    offered: () => isOffered,
    /** The computer's last answer, off before the first one; it is not asked. */
    current: () => last,
    read: async () => (isOffered ? asked.run(readNow) : NOT_OFFERED),
    async choose(on: unknown) {
      if (!isOffered) return NOT_OFFERED;
      if (isBoolean(on)) return asked.run(() => chooseNow(on));
      tell('LOCAL_LOGIN_ITEM_CHOICE_REFUSED');
      return asked.run(() => readLoginItem(items, place));
    },
    /** Opens the page of the computer's settings where macOS wants the person's word. */
    openApprovalPage,
  });
}

const word = (on: boolean) => (on ? 'on' : 'off');
