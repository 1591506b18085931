import type { VNode } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { Desk, DeskWindow } from '../desk/desk.ts';
import { DeskWindowFrame } from '../desk/desk-window.tsx';
import { ask } from '../desk/question.tsx';
import { isMainWindow } from '../program.ts';
import type { Tasks } from '../tasks/tasks.ts';
import { useChanges } from '../use-changes.ts';
import { filled, texts } from '../words.ts';
import { hearBrowserKeys } from './keys.ts';
import { PageFailure } from './notices/page-failure.tsx';
import { PageNotices } from './notices/page-notice.tsx';
import { SilentPage } from './notices/silent-page.tsx';
import { isShown } from './page/outside-page.ts';
import { useViewBox } from './page/view-box.ts';
import { PageDownloads } from './page-downloads.tsx';
import { ClosedTabs } from './tabs/closed-tabs.tsx';
import { nameOf } from './tabs/tab-name.ts';
import { TabStrip } from './tabs/tab-strip.tsx';
import type { Tab, Tabs } from './tabs/tabs.ts';
import { AddressBar } from './tools/address-bar.tsx';
import { FindBar } from './tools/find-bar.tsx';

interface BrowserWindowProps {
  readonly desk: Desk;
  readonly window: DeskWindow;
  readonly tabs: Tabs;
  readonly program: PageBridge;
  readonly acts: VNode | null;
  readonly tasks: Tasks;
}

/** Pages from outside, in a window of the desk. */
export function BrowserWindow({ desk, window, tabs, acts, ...room }: BrowserWindowProps) {
  const { program, tasks } = room;
  useChanges(tabs.onChange);
  useEffect(() => hearBrowserKeys({ program, desk, tabs }), []);
  useEffect(() => tasks.onChange(tabs.closeEmpty), []);
  const isFront = desk.front()?.id === window.id;
  const pressBehind = usePressBehind(desk, window);
  // Whoever comes back to the browser goes on in its page, unless they press something around it.
  useEffect(() => {
    const view = tabs.chosen()?.view;
    const press = pressBehind();
    const onPicture = press?.button === 0 && press.target instanceof HTMLCanvasElement;
    if (!isFront || !view || (press ? !onPicture : view.page().typed !== null)) return;
    // The desk has given it to the last field, which would keep its selection in grey.
    const { activeElement: field } = document;
    if (field instanceof HTMLInputElement && view.page().address !== '') field.blur();
    view.focus(onPicture);
  }, [isFront, window.level]);
  const tab = tabs.chosen();
  return (
    <DeskWindowFrame
      {...{ desk, window, acts }}
      title={tab ? nameOf(tab) : texts.browser}
      heading={<TabStrip tabs={tabs} />}
      close={() => closeRoom(tabs)}
    >
      {tab && <Room key={tab.id} {...{ tab, desk, tabs }} {...room} />}
    </DeskWindowFrame>
  );
}

/** The press in the room that has just brought it forward, if one did; by then a short one is over. */
function usePressBehind(desk: Desk, { id }: DeskWindow): () => PointerEvent | null {
  const last = useRef<PointerEvent | null>(null);
  useEffect(() => {
    const hear = (press: PointerEvent) => {
      const { target } = press;
      const isHere = target instanceof Element && target.closest('.desk-window.browser') !== null;
      last.current = isHere && desk.front()?.id !== id ? press : null;
    };
    addEventListener('pointerdown', hear, { capture: true });
    return () => removeEventListener('pointerdown', hear, { capture: true });
  }, []);
  return () => {
    const press = last.current;
    last.current = null;
    return press;
  };
}

/** A hand that misses the cross of the window above lands here, and a lock forgets what was closed. */
async function closeRoom(tabs: Tabs): Promise<void> {
  const count = tabs.all().length;
  const message = filled(texts.closeTabsQuestion, { count });
  const answers = { keep: texts.cancel, close: texts.closeTabs };
  if (count > 1 && (await ask({ message, answers, escape: 'keep' })) === 'keep') return;
  await tabs.closeAll();
}

interface RoomProps extends Omit<BrowserWindowProps, 'window' | 'acts'> {
  readonly tab: Tab;
}

/** The program lays the page over the box below the tools. */
function Room({ tab, desk, tabs, program, tasks }: RoomProps) {
  const { view } = tab;
  const box = useRef<HTMLDivElement>(null);
  const page = view.page();
  const { address, search } = page;
  useViewBox(box, tabs, desk, isShown(page));
  return (
    <div class="browser-room" role="tabpanel" aria-label={nameOf(tab)}>
      {!isMainWindow && tabs.all().length > 1 && <TabStrip tabs={tabs} />}
      <AddressBar view={view} program={program} />
      {search && <FindBar view={view} search={search} />}
      <PageNotices view={view} program={program} />
      <SilentPage view={view} />
      <div ref={box} class="view-box" tabIndex={-1}>
        {isShown(page) && <canvas key={address} class="last-picture" />}
        <PageFailure view={view} program={program} />
        {address === '' && <ClosedTabs tabs={tabs} />}
      </div>
      <PageDownloads {...{ tasks, desk, view }} />
    </div>
  );
}
