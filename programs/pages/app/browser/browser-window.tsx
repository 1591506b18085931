import type { VNode } from 'preact';
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import type { Desk, DeskWindow } from '../desk/desk.ts';
import { DeskWindowFrame } from '../desk/desk-window.tsx';
import { tell } from '../desk/notices.tsx';
import { isMainWindow } from '../program.ts';
import { useChanges } from '../use-changes.ts';
import { filled, texts } from '../words.ts';
import { type OutsideView, openOutsideView } from './outside-view.ts';
import { useViewBox } from './view-box.ts';

interface BrowserWindowProps {
  readonly desk: Desk;
  readonly window: DeskWindow;
  readonly program: PageBridge;
  readonly acts: VNode | null;
}

/** A page from outside, in a window of the desk. */
export function BrowserWindow({ desk, window, program, acts }: BrowserWindowProps) {
  const { id } = window;
  const view = useMemo(
    () =>
      openOutsideView({
        browser: program.managedBrowser,
        zoom: program.display.getZoomFactor,
        ...window,
      }),
    [program, id],
  );
  useChanges(view.onChange);
  useEffect(() => view.close, [view]);
  useEffect(
    () =>
      program.onShortcut(name => {
        if (name === 'print' && desk.front()?.id === id) view.print();
      }),
    [view],
  );
  const { title, address } = view.page();
  // Where it is when the workspace's page is loaded anew.
  useEffect(() => {
    if (address !== window.address) desk.goTo(id, address);
  }, [address]);
  const room = useMemo(() => <BrowserRoom {...{ id, desk, view, program }} />, [view]);
  return (
    <DeskWindowFrame desk={desk} window={window} acts={acts} title={title || texts.browser}>
      {room}
    </DeskWindowFrame>
  );
}

interface BrowserRoomProps {
  readonly program: PageBridge;
  readonly id: string;
  readonly desk: Desk;
  readonly view: OutsideView;
}

/** The program lays the page over the box below the tools. */
function BrowserRoom({ id, desk, view, program }: BrowserRoomProps) {
  const [isFinding, setFinding] = useState(false);
  const box = useRef<HTMLDivElement>(null);
  useChanges(view.onChange);
  const page = view.page();
  const isShown = page.address !== '' && page.failure === null;
  useViewBox(box, view, desk, isShown);
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      const isFind = (event.ctrlKey || event.metaKey) && event.code === 'KeyF';
      if (!isFind || desk.front()?.id !== id) return;
      event.preventDefault();
      setFinding(true);
    };
    addEventListener('keydown', listen);
    return () => removeEventListener('keydown', listen);
  }, [id]);
  return (
    <div class="browser-room">
      <div class="tools" role="toolbar" aria-label={texts.browser}>
        <Tool
          name={texts.back}
          isOff={!page.canGoBack}
          act={view.back}
          drawn="M10 3L5 8l5 5"
          turns
        />
        <Tool
          name={texts.forward}
          isOff={!page.canGoForward}
          act={view.forward}
          drawn="M6 3l5 5-5 5"
          turns
        />
        {page.isLoading ? (
          <Tool name={texts.stop} act={view.stop} drawn="M4 4l8 8m0-8l-8 8" />
        ) : (
          <Tool
            name={texts.reload}
            isOff={page.address === ''}
            act={view.reload}
            drawn="M12.5 8A4.5 4.5 0 1 1 11 4.6M11.5 2v3h-3"
          />
        )}
        <Address view={view} />
        <Tool
          name={texts.find}
          isOff={!isShown}
          act={() => setFinding(true)}
          drawn="M7 3a4 4 0 1 1 0 8a4 4 0 1 1 0-8M10 10l3.5 3.5"
        />
        <Tool
          name={texts.print}
          isOff={!isShown}
          act={view.print}
          drawn="M4.5 6V2.5h7V6M4.5 11h-2V6h11v5h-2M4.5 9.5h7v4h-7z"
        />
        {isMainWindow && (
          <Tool
            name={texts.ownBrowser}
            isOff={!isShown || !page.address.startsWith('https:')}
            act={() => void openInOwnBrowser(page.address, program)}
            drawn="M8 3.5H3.5v9h9V8M10 2.5h3.5V6M13 3L7.5 8.5"
          />
        )}
      </div>
      {isFinding && (
        <FindBar
          view={view}
          close={() => {
            view.endFind();
            setFinding(false);
            // The next step of the keyboard leads into the page.
            box.current?.focus();
          }}
        />
      )}
      <div ref={box} class="view-box" tabIndex={-1}>
        <p role="status">{page.failure ? texts[page.failure] : isShown ? '' : texts.whereTo}</p>
        {page.failure && page.failure !== 'noAddress' && (
          <button type="button" class="plain" onClick={() => void view.go(page.address)}>
            {texts.tryAgain}
          </button>
        )}
      </div>
    </div>
  );
}

async function openInOwnBrowser(address: string, program: PageBridge): Promise<void> {
  const receipt = await program.openExternalUrl(address).catch(() => undefined);
  if (!receipt) tell(texts.notDone);
}

interface ToolProps {
  readonly name: string;
  readonly act: () => void;
  readonly drawn: string;
  readonly isOff?: boolean;
  /** It points the other way where one reads from right to left. */
  readonly turns?: boolean;
}

function Tool({ name, act, drawn, isOff = false, turns = false }: ToolProps) {
  return (
    <button
      type="button"
      class={turns ? 'turns' : undefined}
      title={name}
      aria-label={name}
      disabled={isOff}
      onClick={act}
    >
      <Icon drawn={drawn} size={16} />
    </button>
  );
}

function Address({ view }: Pick<BrowserRoomProps, 'view'>) {
  const { address } = view.page();
  const [typed, setTyped] = useState(address);
  const field = useRef<HTMLInputElement>(null);
  // The page goes on by itself, but never takes away what the person is typing.
  useLayoutEffect(() => {
    if (document.activeElement !== field.current) setTyped(address);
  }, [address]);
  useLayoutEffect(() => {
    if (address === '') field.current?.focus();
  }, []);
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        field.current?.blur();
        void view.go(typed);
      }}
    >
      <input
        ref={field}
        class="typed"
        dir={typed === '' ? undefined : 'ltr'}
        inputMode="url"
        autocomplete="off"
        spellcheck={false}
        aria-label={texts.address}
        placeholder={texts.address}
        value={typed}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onInput={({ currentTarget }) => setTyped(currentTarget.value)}
      />
    </form>
  );
}

function FindBar({ view, close }: { readonly view: OutsideView; readonly close: () => void }) {
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const { found } = view.page();
  useLayoutEffect(() => field.current?.focus(), []);
  const count =
    found &&
    (found.matches === 0
      ? texts.nothingFound
      : filled(texts.foundOf, {
          active: found.activeMatchOrdinal,
          matches: found.matches,
        }));
  return (
    <form
      class="tools"
      onSubmit={event => {
        event.preventDefault();
        view.find(text, true);
      }}
      onKeyDown={event => {
        if (event.key === 'Escape') close();
      }}
    >
      <input
        ref={field}
        class="typed"
        dir="auto"
        aria-label={texts.find}
        placeholder={texts.find}
        maxLength={512}
        value={text}
        onInput={({ currentTarget }) => setText(currentTarget.value)}
      />
      <output>{count}</output>
      <Tool
        name={texts.previous}
        isOff={text === ''}
        act={() => view.find(text, false)}
        drawn="M3 10l5-5 5 5"
      />
      <Tool
        name={texts.next}
        isOff={text === ''}
        act={() => view.find(text, true)}
        drawn="M3 6l5 5 5-5"
      />
      <Tool name={texts.close} act={close} drawn="M4 4l8 8m0-8l-8 8" />
    </form>
  );
}
