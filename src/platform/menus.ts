import type { MenuRole } from './protocol.ts';
import type { Window } from './windows.ts';

export interface Menus {
  /** Its shortcuts work in every window; null takes it away. */
  setApplicationMenu(rows: readonly MenuRow[] | null): void;
  applicationMenu(): readonly MenuRow[] | null;
  /** At the pointer. */
  popup(rows: readonly MenuRow[], window?: Window): void;
}

export type MenuRow =
  | { readonly type: 'separator' }
  | { readonly role: MenuRole; readonly label: string }
  | {
      readonly type?: 'normal' | 'radio' | 'checkbox';
      readonly id?: string;
      readonly label: string;
      /** True when absent. */
      readonly enabled?: boolean;
      readonly checked?: boolean;
      /** Such as `CmdOrCtrl+Q`. */
      readonly accelerator?: string;
      readonly click?: () => void;
      readonly submenu?: readonly MenuRow[];
    };
