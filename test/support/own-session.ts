import { join } from 'node:path';
import { inject } from 'vitest';

/** What a person's desktop, its input methods and their office's net say to programs. */
const OF_A_SESSION = /^(DBUS|DESKTOP|GDK|GNOME|GTK|KDE|QT|WAYLAND|XDG)_|^XMODIFIERS$|_PROXY$/i;

// Tests have displays of their own, on every computer the same.
for (const name of Object.keys(process.env)) if (OF_A_SESSION.test(name)) delete process.env[name];

/** Dialogs keep there how they were left. */
const home = join(inject('shipped'), `home-${process.pid}`);
Object.assign(process.env, {
  ...{ XDG_CONFIG_HOME: home, XDG_DATA_HOME: home },
  LANGUAGE: 'en',
  // No printer is found there.
  CUPS_SERVER: '/nowhere',
});
