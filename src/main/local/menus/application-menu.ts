import type { CommandRow, MenuRole, MenuRow } from '../../../platform/menus.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import { fill } from '../../../shared/texts/text-record.ts';
import { UI, type UiKey } from '../../../shared/texts/window-texts.ts';
import type { LoginItemOwner } from '../../devices/login-item/login-item-owner.ts';
import type { LockWhenIdle } from '../../workspace-calls/local-shell-ports.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { BackupFlows } from './backup-flows.ts';

export interface MenuOptions {
  readonly platform: NodeJS.Platform;
  readonly language: () => InterfaceLanguage;
  readonly application: Pick<LocalApplication, 'workspaceOpen' | 'lockNow'>;
  /** A covered workspace counts as one that is not open. */
  readonly covered?: (() => boolean) | undefined;
  readonly backups: Pick<BackupFlows, 'backUp' | 'restore'>;
  /** The person's quit, with its questions. */
  readonly quit: () => void;
  /** A row without its port is not there. */
  readonly openAccount?: (() => unknown) | undefined;
  readonly idleLock?: LockWhenIdle | undefined;
  readonly openAtLogin?: Pick<LoginItemOwner, 'current' | 'choose' | 'read'> | undefined;
  readonly removal?: { available(): boolean; open(): unknown } | undefined;
}

const MAC_QUIT_ACCELERATOR = 'Command+Q';

const SEPARATOR: MenuRow = Object.freeze({ type: 'separator' });

/** The program's own commands as they stand now. Only macOS shows them as a bar. */
export function menuTemplate(options: MenuOptions): readonly MenuRow[] {
  const { platform, quit } = options;
  const language = options.language();
  const rows = workspaceRows(options, language);
  if (platform === 'darwin') return macMenu(language, rows, quit);
  const close: MenuRow = { id: 'close', label: UI.close[language], click: quit };
  return [
    { id: 'kelvora', label: UI.productName[language], submenu: [...rows, SEPARATOR, close] },
    editMenu(language),
  ];
}

/** While the first card stands there is no workspace yet; null where no menu is seen anyway. */
export function startMenuTemplate({
  platform,
  language,
  quit,
}: {
  readonly platform: NodeJS.Platform;
  readonly language: InterfaceLanguage;
  readonly quit: () => void;
}): readonly MenuRow[] | null {
  return platform === 'darwin' ? macMenu(language, [], quit) : null;
}

function workspaceRows(options: MenuOptions, language: InterfaceLanguage): readonly MenuRow[] {
  const { application, backups, openAccount, idleLock, openAtLogin, removal } = options;
  const covered = options.covered?.() === true;
  const enabled = application.workspaceOpen() && !covered;
  const row = (id: string, text: UiKey, run: () => unknown): CommandRow => ({
    id,
    label: UI[text][language],
    enabled,
    click: begin(run),
  });
  return [
    row('lock', 'menuLockNow', application.lockNow),
    ...(idleLock ? [idleLockRow(idleLock, language)] : []),
    ...(openAtLogin ? [openAtLoginRow(openAtLogin, language)] : []),
    ...(openAccount ? [row('account', 'menuAccount', openAccount)] : []),
    SEPARATOR,
    row('back-up', 'menuBackUp', backups.backUp),
    row('restore', 'menuRestore', backups.restore),
    ...(removal
      ? [
          SEPARATOR,
          {
            ...row('remove-workspace', 'removeWorkspaceOffer', removal.open),
            enabled: removal.available() && !covered,
          },
        ]
      : []),
  ];
}

function idleLockRow(
  { choices, current, choose }: LockWhenIdle,
  language: InterfaceLanguage,
): MenuRow {
  const chosen = current();
  const choice = (minutes: number | null, label: string): MenuRow => ({
    type: 'radio',
    id: `idle-lock-${minutes ?? 'never'}`,
    label,
    checked: chosen === minutes,
    click: begin(() => choose(minutes)),
  });
  return {
    id: 'idle-lock',
    label: UI.menuIdleLock[language],
    submenu: [
      choice(null, UI.menuIdleLockNever[language]),
      ...choices.map(minutes => choice(minutes, fill(UI.menuIdleLockAfter[language], { minutes }))),
    ],
  };
}

/** Ticked by what the computer says, which may refuse the choice or wait for an approval. */
function openAtLoginRow(
  { current, choose }: Pick<LoginItemOwner, 'current' | 'choose'>,
  language: InterfaceLanguage,
): MenuRow {
  return {
    type: 'checkbox',
    id: 'open-at-login',
    label: UI.menuOpenAtLogin[language],
    checked: current(),
    click: begin(() => choose(!current())),
  };
}

function macMenu(
  language: InterfaceLanguage,
  workspaceRows: readonly MenuRow[],
  quit: () => void,
): readonly MenuRow[] {
  const role = roles(language);
  return [
    {
      id: 'kelvora',
      label: UI.productName[language],
      submenu: [
        role('about', 'menuAbout'),
        SEPARATOR,
        ...(workspaceRows.length > 0 ? [...workspaceRows, SEPARATOR] : []),
        role('hide', 'menuHide'),
        role('hide-others', 'menuHideOthers'),
        role('show-all', 'menuShowAll'),
        SEPARATOR,
        {
          id: 'close',
          label: UI.menuQuit[language],
          accelerator: MAC_QUIT_ACCELERATOR,
          click: quit,
        },
      ],
    },
    editMenu(language),
    {
      id: 'window',
      label: UI.menuWindow[language],
      submenu: [
        role('minimize', 'menuMinimize'),
        role('zoom', 'menuZoom'),
        SEPARATOR,
        role('close', 'menuCloseWindow'),
        SEPARATOR,
        role('front', 'menuBringAllToFront'),
      ],
    },
  ];
}

function editMenu(language: InterfaceLanguage): MenuRow {
  const role = roles(language);
  return {
    id: 'edit',
    label: UI.menuEdit[language],
    submenu: [
      role('undo', 'menuUndo'),
      role('redo', 'menuRedo'),
      SEPARATOR,
      role('cut', 'menuCut'),
      role('copy', 'menuCopy'),
      role('paste', 'menuPaste'),
      role('select-all', 'menuSelectAll'),
    ],
  };
}

const roles =
  (language: InterfaceLanguage) =>
  (role: MenuRole, text: UiKey): MenuRow => ({ role, label: UI[text][language] });

/** The menu waits for nothing; what fails is told by the application's own cards. */
function begin(run: () => unknown): () => void {
  return () => {
    Promise.resolve()
      .then(run)
      .catch(() => {});
  };
}
