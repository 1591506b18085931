/*
 * Checks that the workspace's page can hold the display awake and release it again, and that
 * changes of the power source reach that page as messages.
 */
import { expect, it } from 'vitest';
import { setupLocalPowerService } from '../../../src/main/devices/power-service.ts';
import { pageGround } from '../../support/page-ground.ts';

it('keeps the display awake for the workspace alone, until it says once that it need not', async () => {
  const { ground, host, page, main } = await pageGround();
  const power = setupLocalPowerService(ground);
  // The request comes from a frame that is not the top one and changes nothing.
  host.from(main.page, { top: false }).send('power:prevent-sleep');
  expect(power.keepsAwake()).toBe(false);
  page.send('power:prevent-sleep');
  page.send('power:prevent-sleep');
  expect(power.keepsAwake()).toBe(true);
  page.send('power:allow-sleep');
  page.send('power:allow-sleep');
  // Repeated wishes fold into one: two requests to stay awake and two to let go reach the host
  // once each.
  expect(host.asked('presence.keep-awake')).toEqual([{ what: 'display' }, { what: null }]);
});

it('tells the page where the power comes from', async () => {
  const { ground, host, main, told } = await pageGround();
  setupLocalPowerService(ground);
  host.fire('presence.power', { what: 'on-battery' });
  host.fire('presence.power', { what: 'on-mains' });
  expect(told().map(({ channel }) => channel)).toEqual(['system:on-battery', 'system:on-ac']);
  // The window is gone when the last event comes. The test passes as long as that event does not
  // throw.
  main.destroy();
  host.fire('presence.power', { what: 'on-battery' });
});
