import { useState } from 'preact/hooks';
import type { ShellAnswer } from '../../../../src/shared/contracts/local-shell-contract.ts';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { AutoStartState } from '../../../../src/shared/contracts/page-bridge/service-families.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import { reopenViews } from '../browser/outside-view.ts';
import { duration, share, texts } from '../words.ts';
import { Menu, type MenuEntry } from './menu.tsx';
import { tell } from './notices.tsx';
import type { PageSize } from './page-size.ts';
import { ask } from './question.tsx';

interface WorkspaceMenuPorts {
  readonly program: PageBridge;
  readonly local: LocalShellBridge;
  readonly size: PageSize;
}

/** What the person does with the workspace as a whole. */
export function WorkspaceMenu({ program, local, size }: WorkspaceMenuPorts) {
  const [isQuiet, setQuiet] = useState(false);
  const [start, setStart] = useState<AutoStartState | null>(null);
  /** Each time anew: the computer's own settings may have changed it. */
  function look() {
    program.getDND().then(setQuiet, () => {});
    program.getAutoStartState().then(setStart, () => {});
  }
  const toggle = (name: string, isOn: boolean, become: (isOn: boolean) => void): MenuEntry => ({
    name: ticked(name, isOn),
    act() {
      become(!isOn);
      look();
    },
  });
  const { backup } = local;
  const entries = (): readonly (readonly MenuEntry[])[] => [
    [
      { name: texts.lock, act: () => run(local.lock) },
      { name: texts.lockWhenIdle, act: () => void chooseLockTime(local) },
    ],
    [
      { name: texts.size, act: () => void chooseSize(size) },
      toggle(texts.doNotDisturb, isQuiet, program.setDND),
      // Elsewhere than in an installed program nobody can say.
      ...(start && start.status !== 'unknown'
        ? [toggle(texts.openAtLogin, start.openAtLogin, program.setAutoStart)]
        : []),
      { name: texts.forgetSites, act: () => void forgetSites(local) },
    ],
    [
      { name: texts.backUp, act: () => run(backup.start) },
      { name: texts.checkBackup, act: () => void checkBackup(local) },
      { name: texts.restore, act: () => run(backup.restore) },
    ],
    [
      { name: texts.account, act: () => run(local.openAccount) },
      { name: texts.quit, act: () => run(local.quit) },
    ],
  ];
  return (
    <Menu class="workspace" prepare={look} entries={entries}>
      Kelvora
      <Icon drawn="M3 4.5l3 3l3-3" />
    </Menu>
  );
}

const ticked = (words: string, isOn: boolean) => (isOn ? `${words} ✓` : words);

/** Most calls take the page away, so only what did not happen needs words. */
async function run(call: () => Promise<ShellAnswer | undefined>, done = ''): Promise<void> {
  const answer = await call().catch(() => undefined);
  if (answer?.ok) tell(done);
  else tellRefusal(answer?.code);
}

function tellRefusal(code: string | undefined) {
  if (code === 'LOCAL_SHELL_BUSY') tell(texts.busy);
  // Without a code a lock keeps the call back, and the person sees it.
  else if (code !== undefined && code !== 'LOCAL_SHELL_CANCELLED') tell(texts.notDone);
}

/** No page from outside stays open over it. */
async function forgetSites({ browser }: LocalShellBridge): Promise<void> {
  await run(browser.clearBrowsingData, texts.sitesForgotten);
  reopenViews();
}

async function checkBackup({ backup }: LocalShellBridge): Promise<void> {
  const answer = await backup.inspect().catch(() => undefined);
  if (answer?.ok) tell(answer.restorable ? texts.backupIsGood : texts.backupIsNot);
  else tellRefusal(answer?.code);
}

async function chooseLockTime({ lockWhenIdle }: LocalShellBridge): Promise<void> {
  const offered = await lockWhenIdle.read();
  if (!offered.ok) return tellRefusal(offered.code);
  await choose({
    message: texts.lockWhenIdleQuestion,
    choices: [...offered.choices, null],
    now: offered.minutes,
    wordsOf: time => (time === null ? texts.never : duration(time)),
    become: lockWhenIdle.choose,
  });
}

async function chooseSize({ now, become }: PageSize): Promise<void> {
  // The keys have finer steps.
  const choices = new Set([0.75, 1, 1.25, 1.5, 2, now()]);
  await choose({
    message: texts.sizeQuestion,
    choices: [...choices].sort((one, other) => one - other),
    now: now(),
    wordsOf: share,
    become,
  });
}

async function choose<Choice>({
  message,
  choices,
  now,
  wordsOf,
  become,
}: {
  readonly message: string;
  readonly choices: readonly Choice[];
  readonly now: Choice;
  readonly wordsOf: (choice: Choice) => string;
  readonly become: (choice: Choice) => unknown;
}): Promise<void> {
  const nameOf = (choice: Choice) => `choice ${choices.indexOf(choice)}`;
  const answers = choices.map(choice => [nameOf(choice), ticked(wordsOf(choice), choice === now)]);
  const stays = nameOf(now);
  const chosen = await ask({
    ...{ message, answers: Object.fromEntries(answers) },
    ...{ main: stays, escape: stays },
  });
  if (chosen === stays) return;
  for (const choice of choices) if (nameOf(choice) === chosen) await become(choice);
}
