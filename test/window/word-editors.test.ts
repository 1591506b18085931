import { expect, test } from 'vitest';
import { realViews } from './real-views.ts';

const { site, open, ask, main, editorProtection, desktop, xdotool } = await realViews();

const WORD = { editorKind: 'word', partition: 'persist:m365' };

test('a document keeps what was typed into it while its window goes, and asks before it closes', async () => {
  const page = await open('doc', site.url('/unsaved'), WORD);
  page.focus();
  const typed = () => page.run("document.querySelector('textarea').value");
  await expect
    .poll(async () => {
      xdotool('key', 'a');
      return typed();
    })
    .toContain('a');

  expect(editorProtection().preserveManagedEditorsBeforeRecovery(main())).toBe(true);
  const window = desktop.windows.ofPage(page);
  await expect.poll(() => page.run('[innerWidth, innerHeight]')).toEqual([1100, 800]);
  await expect
    .poll(async () => {
      xdotool('key', 'b');
      return typed();
    })
    .toContain('b');
  expect([window === main(), await typed()]).toEqual([false, expect.stringMatching(/^a+b+$/)]);

  // The question's first button keeps the document, the second closes it.
  const hasKeyboard = () =>
    xdotool('getwindowfocus', 'getwindowname').startsWith('Close Word document');
  const answer = async (...keys: readonly string[]) => {
    await expect.poll(hasKeyboard).toBe(false);
    const asked = editorProtection().closeManagedEditors();
    await expect.poll(hasKeyboard).toBe(true);
    xdotool('key', ...keys);
    return asked;
  };
  expect([await answer('Escape'), page.isDestroyed()]).toEqual([false, false]);
  // The page itself asks to stay.
  expect([await answer('Tab', 'Return'), page.isDestroyed()]).toEqual([false, false]);
  await page.run('onbeforeunload = null; 0');
  expect([await answer('Tab', 'Return'), page.isDestroyed()]).toEqual([true, true]);
  expect(window?.isDestroyed()).toBe(true);
  expect(await ask('create', { id: 'doc' })).toEqual({ success: true });
});

test('a document opens a sign-in above its window, which goes nowhere else', async () => {
  site.serve(
    '/document',
    "<script>onkeydown = () => { window.made ??= open('about:blank', '', 'width=900,height=900'); }</script>",
  );
  const page = await open('signs-in', site.url('/document'), WORD);
  const dialog = () => desktop.windows.all().find(window => window.parent() === main());
  await expect
    .poll(() => {
      page.focus();
      xdotool('key', 'a');
      return dialog()?.bounds();
    })
    .toMatchObject({ width: 540, height: 720 });

  await page.run(`made.location = '${site.url('/linked')}'; 0`);
  await page.run("made.document.title = 'still here'; 0");
  await expect.poll(() => dialog()?.page.title()).toBe('still here');
  expect(dialog()?.page.url()).toBe('about:blank');
  await ask('setVisible', 'signs-in', false);
  expect(dialog()).toBeUndefined();
});
