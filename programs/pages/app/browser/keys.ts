import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';
import { type BrowserAct, browserActOf } from '../../../../src/shared/browser-keys.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { pressOf } from '../../../../src/shared/key-press.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { together } from '../../../../src/shared/queues.ts';
import type { Desk } from '../desk/desk.ts';
import { tell } from '../desk/notices.tsx';
import { isModalOpen } from '../desk/question.tsx';
import { goToTitleBar } from '../desk/title-bar-keys.ts';
import { share } from '../words.ts';
import { isShown } from './page/outside-page.ts';
import { forgetLastField, giveKeyboardBack } from './page/view-keyboard.ts';
import type { Tabs } from './tabs/tabs.ts';

const fieldWanted = listenerList<[field: 'address' | 'find']>();

/** The person wants to write in the field, whose text goes with the first letter. */
export function useWantedField(
  name: 'address' | 'find',
  field: RefObject<HTMLInputElement | null>,
): void {
  useEffect(
    () =>
      fieldWanted.add(wanted => {
        if (wanted !== name) return;
        field.current?.focus();
        field.current?.select();
      }),
    [],
  );
}

interface KeyPorts {
  readonly program: Pick<PageBridge, 'managedBrowser' | 'onShortcut'>;
  readonly desk: Desk;
  readonly tabs: Tabs;
}

/** What the person presses in the browser, or inside the page that it shows, until this is ended. */
export function hearBrowserKeys({ program, desk, tabs }: KeyPorts): () => void {
  const isFront = () => desk.front()?.room === 'browser';

  function act(wanted: BrowserAct): void {
    const tab = tabs.chosen();
    if (!tab) return;
    const { view } = tab;
    const search = view.page().search;
    const find = (forward: boolean) => {
      if (search?.text) view.findNext(forward);
      else act('find');
    };
    const resize = (by: 1 | -1 | 'normal') => tell(share(view.resize(by)));
    const acts: Readonly<Record<BrowserAct, () => unknown>> = {
      find() {
        if (search) fieldWanted.tell('find');
        else if (isShown(view.page())) view.search('');
      },
      'find-next': () => find(true),
      'find-previous': () => find(false),
      address: () => fieldWanted.tell('address'),
      print: () => isShown(view.page()) && view.print(),
      stop: () => view.page().isLoading && view.stop(),
      reload: () => view.reload(),
      'reload-fresh': () => view.reload({ ignoreCache: true }),
      back: () => view.canGoBack() && view.back(),
      forward: () => view.page().canGoForward && view.forward(),
      larger: () => resize(1),
      smaller: () => resize(-1),
      'normal-size': () => resize('normal'),
      menu: goToTitleBar,
      'new-tab': () => tabs.open(),
      'close-tab': () => tabs.close(tab.id),
      'reopen-tab': tabs.reopen,
      'next-tab': () => tabs.step(1),
      'previous-tab': () => tabs.step(-1),
    };
    acts[wanted]();
  }

  function hear(event: KeyboardEvent) {
    const wanted = browserActOf(pressOf(event));
    // Escape ends what is written in a field, or a menu.
    if (wanted === null || wanted === 'stop' || isModalOpen() || !isFront()) return;
    event.preventDefault();
    event.stopPropagation();
    act(wanted);
  }

  // Before the desk's own, which would make all that it draws larger.
  addEventListener('keydown', hear, { capture: true });
  return together([
    () => removeEventListener('keydown', hear, { capture: true }),
    giveKeyboardBack(() => {
      const isTyping = document.activeElement instanceof HTMLInputElement;
      if (isFront() && !isTyping) tabs.chosen()?.view.focus();
    }),
    program.managedBrowser.onEvent(event => {
      // Pressed quickly, the next one still comes from the page that has just gone out of sight.
      if (event.type === 'key') act(event.act);
      // Ignores views that aren't tabs, because Files shows its files in views too.
      const isTab = tabs.all().some(({ id }) => id === event.id);
      if (event.type !== 'focused' || !isTab) return;
      // The workspace's page gets no event when the user clicks into a view.
      if (!isFront()) desk.open('browser');
      forgetLastField();
    }),
    program.onShortcut(name => {
      if (name === 'print' && isFront()) act('print');
    }),
  ]);
}
