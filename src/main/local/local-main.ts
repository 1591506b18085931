import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createDesktop } from '../../platform/desktop.ts';
import { createWindowHost, windowHostCommand } from '../../platform/window-host.ts';

const resources = dirname(fileURLToPath(import.meta.url));
const desktop = createDesktop({
  host: createWindowHost({ command: windowHostCommand(join(resources, 'window-host')) }),
  facts: { name: 'Kelvora Local', version: '0.1.0', packaged: false, resources },
});

const WELCOME = `<!doctype html>
<html lang="he" dir="rtl">
<title>Kelvora</title>
<style>
  body { display: grid; place-content: center; height: 100vh; margin: 0; font: 1.4rem sans-serif; }
</style>
<h1>שלום</h1>
<p>סביבת העבודה שלך נשמרת במחשב הזה.</p>
<p lang="en" dir="ltr">Your workspace is kept on this computer.</p>`;

await desktop.application.whenReady();
const window = desktop.windows.create({ width: 900, height: 600, title: 'Kelvora – סביבת עבודה' });
await window.page.load(`data:text/html;charset=utf-8,${encodeURIComponent(WELCOME)}`);
