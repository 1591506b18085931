import { expect, it } from 'vitest';
import {
  openOutsideView,
  restUnseenView,
} from '../../../programs/pages/app/browser/outside-view.ts';
import type { ManagedBrowserEvent } from '../../../src/shared/contracts/managed-browser.ts';
import type { ManagedBrowserBridge } from '../../../src/shared/contracts/page-bridge/managed-browser.ts';
import { listenerList } from '../../../src/shared/listeners.ts';

const BOX = { x: 0, y: 0, width: 100, height: 100 };

function views({ zoom = (): number => 1 } = {}) {
  const events = listenerList<[event: ManagedBrowserEvent]>();
  const asked: string[] = [];
  const answer = (call: string) => async (id: string | { readonly id?: string; url?: string }) => {
    asked.push(typeof id === 'string' ? `${call} ${id}` : `${call} ${id.id} ${id.url}`);
    return { success: true };
  };
  const browser = {
    onEvent: events.add,
    create: answer('create'),
    destroy: answer('destroy'),
    setBounds: answer('lay'),
    setVisible: answer('hide'),
    setZoom: answer('zoom'),
  } as unknown as ManagedBrowserBridge;
  const open = (id: string) => {
    const view = openOutsideView({
      ...{ browser, id, address: `https://${id}.example/`, partition: '', zoom },
    });
    view.lay(BOX);
    return view;
  };
  return {
    open,
    asked: () => asked.splice(0),
    sounds: (id: string) =>
      events.tell({ type: 'audio-state', audible: true, id, generation: 1, timestamp: 0 }),
  };
}

it('puts the page to sleep that was out of sight the longest, until it is looked at', () => {
  const { open, asked, sounds } = views();
  const [first, second, third, seen] = ['first', 'second', 'third', 'seen'].map(open);
  for (const view of [second, first, third]) view?.lay(null);
  sounds('second');
  asked();
  restUnseenView();
  restUnseenView();
  restUnseenView();
  expect(asked()).toEqual(['destroy first', 'destroy third']);
  first?.lay(null);
  first?.lay(BOX);
  expect(asked()).toEqual(['create first https://first.example/']);
  first?.lay({ ...BOX, x: 1 });
  expect(asked()).toEqual(['lay first']);
  for (const view of [first, second, third, seen]) view?.close();
});

it('is as large as the page around it', () => {
  let size = 1;
  const { open, asked } = views({ zoom: () => size });
  const view = open('one');
  asked();
  size = 1.5;
  view.lay({ ...BOX, width: 60 });
  view.lay({ ...BOX, width: 50 });
  expect(asked()).toEqual(['zoom one', 'lay one', 'lay one']);
  view.close();
});
