import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { realDesktop } from './real-desktop.ts';

const folder = mkdtempSync(join(tmpdir(), 'open-files-'));
const file = (name: string) => join(folder, name);
const editor = file('editor');

/** Registers an editor for text documents alone; it keeps its document open until it is removed. */
function registerEditor() {
  const applications = join(folder, 'applications');
  const type = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
  mkdirSync(applications);
  const script = `#!/bin/sh
echo changed > "$1"
while [ -e '${editor}' ]; do sleep 0.1; done
`;
  writeFileSync(editor, script, { mode: 0o755 });
  writeFileSync(
    join(applications, 'editor.desktop'),
    `[Desktop Entry]\nType=Application\nName=Editor\nExec="${editor}" %f\nMimeType=${type}\n`,
  );
  const choices = `[Default Applications]\n${type}=editor.desktop\n`;
  writeFileSync(join(applications, 'mimeapps.list'), choices);
  // What is installed on this computer does not count, except by which a file's type is known.
  symlinkSync('/usr/share/mime', join(folder, 'mime'));
  process.env.XDG_DATA_HOME = folder;
  process.env.XDG_DATA_DIRS = folder;
}

/** Notes which files it was left, and whether it hears when it is told to end. */
function registerBrowser() {
  const browser = file('browser');
  const script = `#!/bin/sh
exec >'${browser}.part' 2>&1
ls -l /proc/$$/fd
sh -c 'kill $$; echo deaf'
mv '${browser}.part' '${browser}.log'
`;
  writeFileSync(browser, script, { mode: 0o755 });
  process.env.BROWSER = browser;
}

const { desktop } = realDesktop(() => {
  registerEditor();
  registerBrowser();
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a document opens in its program, which runs on; without one nothing opens', async () => {
  for (const name of ['a #1.docx', 'b.xlsx']) writeFileSync(file(name), 'written');
  expect(await desktop.outside.openFile(file('a #1.docx'))).toBe('');
  await expect.poll(() => readFileSync(file('a #1.docx'), 'utf8')).toBe('changed\n');
  expect(await desktop.outside.openFile(file('b.xlsx'))).toContain('No program');
  expect(readFileSync(file('b.xlsx'), 'utf8')).toBe('written');
  await expect(desktop.outside.openAddress('mailto:dana@example.com')).rejects.toThrow(
    'No program',
  );
});

test('a browser takes nothing over from the windows: neither files nor deafness', async () => {
  await desktop.windows.create({ width: 300, height: 200 }).page.load('about:blank');
  /**
   * Starts a browser. Returns what it has inherited from the window host, as soon as it has listed
   * that.
   */
  const inherited = async () => {
    rmSync(file('browser.log'), { force: true });
    await desktop.outside.openAddress('https://example.com/');
    await expect.poll(() => existsSync(file('browser.log'))).toBe(true);
    return readFileSync(file('browser.log'), 'utf8');
  };
  // Tried again, because a browser may inherit a socket that Chromium opens at the same moment.
  await expect.poll(inherited).not.toMatch(/socket|pipe|deaf/);
});
