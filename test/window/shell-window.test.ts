import { expect, test } from 'vitest';
import { createWindowsController } from '../../src/main/local/windows/windows-controller.ts';
import { accessSnapshot, applicationState } from '../support/application-state.ts';
import { askedApplication } from '../support/asked-application.ts';
import { SHIPPED_LAYOUT } from '../support/shipped.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

test('a person opens the workspace and confirms the recovery key in Hebrew', async () => {
  const locked = accessSnapshot({ state: 'locked' });
  const { application, asked, become } = askedApplication(
    applicationState({ language: 'he', access: locked }),
  );
  createWindowsController({
    application,
    desktop,
    config: { development: false, layout: SHIPPED_LAYOUT },
    pageSession: desktop.sessions.fromPartition('workspace'),
    log: () => {},
  });
  const [window] = desktop.windows.all();
  const read = (script: string) => window?.page.run(script);
  const focused = `document.activeElement.matches('input') && document.hasFocus()`;
  await expect.poll(() => read(focused)).toBe(true);
  expect(await read('[document.dir, document.querySelector("h1").textContent]')).toEqual([
    'rtl',
    'Kelvora נעולה',
  ]);

  xdotool('type', '735194');
  xdotool('key', 'Return');
  await expect.poll(() => asked).toEqual([['unlock', '735194']]);

  become(applicationState({ language: 'he', recoveryKey: 'ABCD-EFGH-JKMN-PQRS' }));
  const button = `document.querySelector('.buttons button:enabled')`;
  await expect.poll(() => read(`${button}?.textContent`)).toBe('רשמתי את המפתח');
  expect(await read('document.querySelector(".recovery-key").textContent')).toBe(
    'ABCDEFGHJKMNPQRS',
  );
  await read(`${button}.focus()`);
  xdotool('key', 'space');
  await expect.poll(() => asked).toContainEqual(['acknowledgeRecoveryKey']);
});
