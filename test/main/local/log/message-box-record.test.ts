/*
 * Wraps the dialogs of a test desktop and checks the lines logged for three message boxes: one
 * answered, one ended by its signal and one that fails. A running number ties each question to its
 * outcome, and neither the message nor the button labels may appear.
 */
import { expect, it } from 'vitest';
import { recordMessageBoxes } from '../../../../src/main/local/log/message-box-record.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';

it('tells of every box and its answer without a word of either', async () => {
  const { desktop, host } = await testDesktop();
  const log: string[] = [];
  const dialogs = recordMessageBoxes(desktop.dialogs, line => log.push(line));
  const window = desktop.windows.create({ width: 10, height: 10 });
  await settled();
  const options = { type: 'warning', message: 'secret', buttons: ['a', 'b'], cancelId: 1 } as const;
  expect(await dialogs.showMessageBox(options, window)).toMatchObject({ response: 0 });
  // A destroyed window is still passed on below; the log then says so and leaves out whether it is
  // shown, minimized or focused.
  window.destroy();
  await dialogs.showMessageBox({ ...options, signal: AbortSignal.abort() }, window);
  host.reply('dialog.message', () => {
    throw new Error('no display');
  });
  // So many buttons are logged as "other" instead of their number.
  const buttons = Array.from({ length: 120 }, () => 'c');
  // The failure is noted without its text and still reaches the caller.
  await expect(
    dialogs.showMessageBox({ message: 'secret', buttons, cancelId: 0 }),
  ).rejects.toThrow();
  expect(log).toEqual(
    [
      '1 asked type=warning buttons=2 window=yes shown=yes minimized=no focused=yes signal=no',
      '1 answered response=0',
      '2 asked type=warning buttons=2 window=destroyed signal=yes',
      '2 answered by-signal',
      '3 asked type=none buttons=other window=no signal=no',
      '3 failed',
    ].map(line => `local-dev message box ${line}`),
  );
});
