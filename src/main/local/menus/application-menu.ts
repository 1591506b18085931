import type { CommandRow, MenuRole, MenuRow } from '../../../platform/menus.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import {
  SETTING_NAMES,
  SETTINGS,
  type Setting,
  type SettingName,
  type SettingValues,
} from '../../../shared/settings.ts';
import { UI, type UiKey } from '../../../shared/texts/window-texts.ts';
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
  readonly removal?: { available(): boolean; open(): unknown } | undefined;
  readonly settings: SettingPorts;
}

/** Undefined: this computer does not offer the setting. */
export type SettingPorts = {
  readonly [Name in SettingName]: SettingPort<SettingValues[Name]> | undefined;
};

/** How a setting stands, which need not be what was chosen: the computer may refuse it. */
interface SettingPort<Value> {
  readonly current: () => Value;
  readonly choose: (value: Value) => unknown;
  /** False: it cannot be chosen now. */
  readonly allows?: (value: Value) => boolean;
  /** Where it can change outside the program: looks anew, and has the menu drawn if it did. */
  readonly read?: () => unknown;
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
  const { application, backups, openAccount, removal, settings } = options;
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
    ...SETTING_NAMES.flatMap(name => settingRows(name, settings, language)),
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

/** None where the setting is not offered. */
function settingRows<Name extends SettingName>(
  name: Name,
  ports: SettingPorts,
  language: InterfaceLanguage,
): readonly MenuRow[] {
  const port = ports[name];
  return port ? [settingRow(SETTINGS[name], port, language)] : [];
}

function settingRow<Value>(
  { id, text, choices }: Setting<Value>,
  { current, choose, allows = () => true }: SettingPort<Value>,
  language: InterfaceLanguage,
): MenuRow {
  const label = text[language];
  const now = current();
  if ('on' in choices) {
    const { on, off } = choices;
    const click = begin(() => choose(current() === on ? off : on));
    return { type: 'checkbox', id, label, checked: now === on, click };
  }
  return {
    id,
    label,
    submenu: choices.map(choice => ({
      type: 'radio',
      id: `${id}-${choice.id}`,
      label: choice.text[language],
      enabled: allows(choice.value),
      checked: now === choice.value,
      click: begin(() => choose(choice.value)),
    })),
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
