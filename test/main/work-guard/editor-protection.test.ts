/*
 * Plays through the refusal to reload a window that has documents open: no refusal before a host
 * of documents is registered, then one dialog for however many attempts come while it is open.
 */
import { expect, it } from 'vitest';
import { createEditorProtection } from '../../../src/main/work-guard/editor-protection.ts';
import { pageGround } from '../../support/page-ground.ts';

it('keeps a window with open documents from loading anew, and says so once', async () => {
  const { ground, main, host } = await pageGround();
  const editors = createEditorProtection(ground.desktop);
  expect([
    editors.blockManagedEditorHostReload(main),
    editors.preserveManagedEditorsBeforeRecovery(main),
  ]).toEqual([false, true]);

  // Keeps the dialog open until `close` is called, so that the second attempt falls into the time
  // of the first message.
  let close = () => {};
  const closed = new Promise<void>(resolve => (close = resolve));
  host.reply('dialog.message', async () => {
    await closed;
    return { button: 0, checked: false };
  });
  editors.registerManagedEditorHostProtection({
    hasEditors: window => window === main,
    recoverEditors: () => false,
    askToCloseEditors: async () => null,
    hasAnyEditors: () => true,
  });
  const blocked = [1, 2].map(() => editors.blockManagedEditorHostReload(main));
  await expect.poll(() => host.asked('dialog.message')).toHaveLength(1);
  expect([blocked, editors.preserveManagedEditorsBeforeRecovery(main)]).toEqual([
    [true, true],
    false,
  ]);

  close();
  // Polled, because the closed dialog is noticed a little later; an attempt after that brings up
  // the second message.
  await expect
    .poll(() => {
      editors.blockManagedEditorHostReload(main);
      return host.asked('dialog.message').length;
    })
    .toBe(2);
});
