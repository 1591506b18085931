import { expect, test } from 'vitest';
import { workspacePage } from './workspace-page.ts';

const { site, main, desktop, browse } = await workspacePage(1, []);
site.serve('/trap', '<title>trap</title>');

async function trap() {
  await browse('/trap');
  const find = () => desktop.pages.all().find(page => page.title() === 'trap');
  await expect.poll(() => find()?.isLoading()).toBe(false);
  return (script: string) => find()?.run(`setTimeout(() => { ${script} }); 0`);
}
const shown = () =>
  main().page.run(`[document.querySelector('.tools input').value,
    document.querySelector('.browser-room h2') !== null]`);

test('no page comes back below an address that it has only tried', async () => {
  const run = await trap();
  const bank = site.untrustedUrl('/', 'bank.example.com');
  await run(`location = '${bank}'`);
  await expect.poll(shown).toEqual([bank, true]);
  await run(`location = '/silent'`);
  await expect.poll(shown).toEqual([site.url('/trap'), false]);
});
