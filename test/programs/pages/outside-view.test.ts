import { expect, it } from 'vitest';
import { openOutsideView } from '../../../programs/pages/app/browser/outside-view.ts';
import type { ManagedBrowserBridge } from '../../../src/shared/contracts/page-bridge/managed-browser.ts';

const BOX = { x: 0, y: 0, width: 100, height: 100 };

it('is as large as the page around it', () => {
  let size = 1;
  const asked: string[] = [];
  const note = (call: string) => async () => {
    asked.push(call);
    return { success: true };
  };
  const browser = {
    onEvent: () => () => {},
    ...{ create: note('create'), setBounds: note('lay'), setZoom: note('zoom') },
  } as unknown as ManagedBrowserBridge;
  const view = openOutsideView({
    ...{ browser, id: 'one', address: '', partition: '', zoom: () => size },
  });
  view.lay(BOX);
  size = 1.5;
  view.lay({ ...BOX, width: 60 });
  view.lay({ ...BOX, width: 50 });
  expect(asked).toEqual(['create', 'lay', 'zoom', 'lay', 'lay']);
});
