import type { ShellAnswer } from '../../../../src/shared/contracts/local-shell-contract.ts';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { reopenViews } from '../browser/outside-view.ts';
import { duration, texts } from '../words.ts';
import { Menu, type MenuEntry } from './menu.tsx';
import { tell } from './notices.tsx';
import type { PageSize } from './page-size.ts';
import { ask } from './question.tsx';
import type { Quiet } from './quiet.ts';

interface WorkspaceMenuPorts {
  readonly local: LocalShellBridge;
  readonly size: PageSize | undefined;
  readonly quiet: Quiet | undefined;
}

/** What the person does with the workspace as a whole. */
export function WorkspaceMenu(ports: WorkspaceMenuPorts) {
  return (
    <Menu class="workspace" entries={() => entries(ports)}>
      Kelvora
    </Menu>
  );
}

function entries({ local, size, quiet }: WorkspaceMenuPorts): readonly (readonly MenuEntry[])[] {
  const { backup } = local;
  return [
    [
      { name: texts.lock, act: () => run(local.lock) },
      { name: texts.lockWhenIdle, act: () => void chooseLockTime(local) },
      { name: texts.account, act: () => run(local.openAccount) },
      ...(quiet ? [{ name: ticked(texts.doNotDisturb, quiet.isOn()), act: quiet.toggle }] : []),
    ],
    ...(size
      ? [
          [
            { name: texts.larger, act: size.larger },
            { name: texts.smallerPage, act: size.smaller },
            { name: texts.normalSize, act: size.normal },
          ],
        ]
      : []),
    [
      { name: texts.backUp, act: () => run(backup.start) },
      { name: texts.checkBackup, act: () => void checkBackup(local) },
      { name: texts.restore, act: () => run(backup.restore) },
      { name: texts.forgetSites, act: () => void forgetSites(local) },
    ],
    [
      { name: texts.signOut, act: () => run(local.signOut) },
      { name: texts.quit, act: () => run(local.quit) },
    ],
  ];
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
  const choices = new Map([...offered.choices, null].map(time => [`after ${time}`, time]));
  const wordsOf = (time: number | null) => {
    const words = time === null ? texts.never : duration(time);
    return ticked(words, time === offered.minutes);
  };
  const now = `after ${offered.minutes}`;
  const chosen = await ask({
    message: texts.lockWhenIdleQuestion,
    answers: Object.fromEntries([...choices].map(([name, time]) => [name, wordsOf(time)])),
    main: now,
    escape: now,
  });
  const time = choices.get(chosen) ?? null;
  if (time !== offered.minutes) await lockWhenIdle.choose(time);
}
