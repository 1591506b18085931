/*
 * Builds the menu for the workspace as a whole and carries out its longer acts. Preparing the menu
 * reads the do-not-disturb state and the settings again, and the entries are built from what is
 * known by then. Short acts go through run, while forgetting sites, checking the backup and
 * choosing a language or size are async functions that ask or tell the person something on the
 * way. Calls to the bridge whose failure matters here are turned into undefined or false, so one
 * branch deals with both a refusal and a broken call.
 */
import { useState } from 'preact/hooks';
import type { LocalBackupInspectAnswer } from '../../../../src/shared/contracts/local-shell-contract.ts';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import { INTERFACE_LANGUAGES } from '../../../../src/shared/interface-language.ts';
import { LANGUAGE_NAMES } from '../../../../src/shared/texts/shell-language.ts';
import { reloadPages } from '../browser/tabs/ended-pages.ts';
import type { Tabs } from '../browser/tabs/tabs.ts';
import type { Tasks } from '../tasks/tasks.ts';
import { filled, language, moment, share, texts } from '../words.ts';
import { choose, ticked } from './choices.ts';
import { Menu, type MenuEntry } from './menu.tsx';
import { tell, tellWhile } from './notices.tsx';
import type { PageSize } from './page-size.ts';
import { ask, inform } from './question.tsx';
import { run, tellRefusal } from './run-call.ts';
import { type SettingsPorts, useSettings } from './settings.ts';

interface WorkspaceMenuPorts extends SettingsPorts {
  readonly size: PageSize;
  readonly tabs: Tabs;
  /**
   * Holds the backup check while it runs, until its answer has been told.
   */
  readonly tasks: Tasks;
}

/** What the person does with the workspace as a whole. */
export function WorkspaceMenu({ program, local, size, tabs, tasks }: WorkspaceMenuPorts) {
  // Shown without a tick until the program has answered for the first time.
  const [isQuiet, setQuiet] = useState(false);
  const settings = useSettings({ program, local });
  /** Each time anew: the computer's own settings may have changed it. */
  function look() {
    // A failed question is ignored, and the entry keeps the state that was last known.
    program.getDND().then(setQuiet, () => {});
    settings.look();
  }
  const { backup } = local;
  // Each inner array is one group of the menu. The settings decide for themselves which entries
  // follow the lock in the first group.
  const entries = (): readonly (readonly MenuEntry[])[] => [
    [{ name: texts.menuLockNow, act: () => run(local.lock) }, ...settings.entries()],
    [
      { name: texts.language, act: () => void chooseLanguage(local) },
      { name: texts.size, act: () => void chooseSize(size) },
      {
        name: ticked(texts.doNotDisturb, isQuiet),
        // Asks for the opposite of what the entry shows. The state isn't flipped here: look reads
        // it back, so the tick follows what the program reports.
        act() {
          program.setDND(!isQuiet);
          look();
        },
      },
      { name: texts.forgetSites, act: () => void forgetSites(program, local, tabs) },
    ],
    [
      { name: texts.menuBackUp, act: () => run(backup.start, texts.backupWaits) },
      { name: texts.checkBackup, act: () => void checkBackup(local, tasks) },
      { name: texts.menuRestore, act: () => run(backup.restore, texts.restoreWaits) },
    ],
    [
      { name: texts.accountAndPin, act: () => run(local.openAccount) },
      { name: texts.menuQuit, act: () => run(local.quit) },
    ],
  ];
  return (
    <Menu class="workspace" prepare={look} entries={entries}>
      Kelvora
      <Icon drawn="M3 4.5l3 3l3-3" />
    </Menu>
  );
}

/** No page from outside stays open over it, nor what was typed there. */
async function forgetSites(
  { confirmDetachedWork }: SettingsPorts['program'],
  { browser }: LocalShellBridge,
  tabs: Tabs,
): Promise<void> {
  // The keys are what ask answers with, and the texts are what the person sees. Escape counts as
  // the key cancel, so leaving the question changes nothing.
  const answers = { cancel: texts.cancel, forget: texts.forgetSites };
  const message = texts.forgetSitesQuestion;
  if ((await ask({ message, answers, escape: 'cancel' })) === 'cancel') return;
  // Whoever stays on a page has answered another question last.
  const mayClose = (await tabs.mayClose()) && (await confirmDetachedWork().catch(() => false));
  // Both the tabs and the detached windows must agree before anything is cleared. A failed
  // confirmation counts as a no, and the second question isn't put if the tabs have already
  // refused.
  if (!mayClose) return tell(texts.sitesKept);
  const answer = await browser.clearBrowsingData().catch(() => undefined);
  // Three outcomes: a refusal or failed call, data cleared with something left over, and all
  // cleared. The pages are reloaded after each of them.
  if (!answer?.ok) tellRefusal(answer?.code);
  else if (answer.left) void inform(texts.sitesRemember);
  else tell(texts.sitesForgotten);
  reloadPages(tabs);
}

async function checkBackup({ backup }: LocalShellBridge, tasks: Tasks): Promise<void> {
  // A failed inspection becomes undefined, which tellChecked reports as a refusal without a code.
  const checked = backup.inspect().catch(() => undefined);
  const read = checked.then(tellChecked);
  // Notice and task begin only once progress is reported, so a check that reports none shows just
  // its answer. The notice lasts until the inspection is done, the task until the answer has been
  // told.
  const forget = backup.onProgress(() => {
    void tellWhile(texts.checkingBackup, checked);
    // A page that goes before the person has read the answer takes it along.
    void tasks.during('check', [texts.backupCheck], () => read);
  });
  await read;
  // Only after the answer has been told is progress no longer listened to.
  forget();
}

/**
 * A refused inspection says nothing about the backup, so it is told apart from a backup that was
 * read and can't be restored.
 */
async function tellChecked(answer: LocalBackupInspectAnswer | undefined): Promise<void> {
  if (!answer?.ok) return tellRefusal(answer?.code);
  const { restorable, code, madeAt } = answer;
  // A code that the table doesn't list, or no code at all, gets the general text.
  if (!restorable) return inform(NOT_RESTORABLE[code ?? ''] ?? texts.backupIsNot);
  // The time goes in front of the good news with a space between them. Without a known time only
  // the second sentence is told.
  const made = madeAt === null ? '' : `${filled(texts.backupMade, { time: moment(madeAt) })} `;
  await inform(made + texts.backupIsGood);
}

/**
 * Only codes that need words of their own stand here. A failed or cancelled attempt doesn't prove
 * that the backup is bad, so both say merely that it wasn't done.
 */
const NOT_RESTORABLE: Readonly<Record<string, string>> = {
  LOCAL_RESTORE_ARCHIVE_DAMAGED: texts.backupIsUnreadable,
  // Nobody knows: a drive was taken away, or a lock came.
  LOCAL_RESTORE_FAILED: texts.notDone,
  LOCAL_RESTORE_CANCELLED: texts.notDone,
};

/** The program then loads this page anew. */
async function chooseLanguage({ setShellLanguage }: LocalShellBridge): Promise<void> {
  await choose({
    message: texts.languageQuestion,
    choices: INTERFACE_LANGUAGES.map(value => ({ words: LANGUAGE_NAMES[value], value })),
    now: language,
    become: setShellLanguage,
  });
}

/**
 * The present size is added so that the list always contains it. At 1.1 the choices are 0.75, 1,
 * 1.1, 1.25, 1.5 and 2; at 1.25 the set drops the duplicate and five remain. Sorting is needed
 * because the present size is added last.
 */
async function chooseSize({ now, become }: PageSize): Promise<void> {
  // The keys have finer steps.
  const choices = new Set([0.75, 1, 1.25, 1.5, 2, now()]);
  await choose({
    message: texts.sizeQuestion,
    choices: [...choices]
      .sort((one, other) => one - other)
      .map(value => ({ words: share(value), value })),
    now: now(),
    become,
  });
}
