import type { Application } from './application.ts';
import type { Channels } from './channels.ts';
import type { Clipboard } from './clipboard.ts';
import type { Dialogs } from './dialogs.ts';
import type { Displays } from './displays.ts';
import type { KeyStore } from './key-store.ts';
import type { Menus } from './menus.ts';
import type { Notifications } from './notifications.ts';
import type { Outside } from './outside.ts';
import type { Pages } from './pages.ts';
import type { Presence } from './presence.ts';
import type { Programs } from './programs.ts';
import type { Sessions } from './sessions.ts';
import type { Trays } from './trays.ts';
import type { Views } from './views.ts';
import type { Windows } from './windows.ts';

/** All that the program asks of the computer's desktop. */
export interface Desktop {
  readonly application: Application;
  readonly windows: Windows;
  readonly pages: Pages;
  readonly views: Views;
  readonly sessions: Sessions;
  readonly channels: Channels;
  readonly dialogs: Dialogs;
  readonly menus: Menus;
  readonly trays: Trays;
  readonly notifications: Notifications;
  readonly clipboard: Clipboard;
  readonly displays: Displays;
  readonly presence: Presence;
  readonly programs: Programs;
  readonly keyStore: KeyStore;
  readonly outside: Outside;
}
