/*
 * Draws the tools above a page and the field with its address. Both read `view.page()` at each
 * render and hand every action to the view, or to the program for the person's own browser. What
 * the person types is kept in the view as `typed`, not in the field: null means that they have
 * typed nothing, and then the field shows the page's address. Several layout effects of the field
 * depend on this difference, and on whether the field has the focus.
 */
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { PageBridge } from '../../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { SIGNS, Tool } from '../../desk/tool.tsx';
import { isMainWindow } from '../../program.ts';
import { filled, texts } from '../../words.ts';
import { useWantedField } from '../keys.ts';
import { openInOwnBrowser } from '../own-programs.ts';
import { isShown } from '../page/outside-page.ts';
import type { OutsideView } from '../page/outside-view.ts';
import { siteOf } from '../site-of.ts';
import { bringSiteIntoSight } from './sight-of-site.ts';

interface AddressBarProps {
  readonly view: OutsideView;
  readonly program: PageBridge;
}

/** Where the page is, and what is done with it. */
export function AddressBar({ view, program }: AddressBarProps) {
  const page = view.page();
  const isEmpty = !isShown(page);
  return (
    <div class="tools" role="toolbar" aria-label={texts.browser}>
      <Tool
        name={texts.back}
        isOff={view.isDocument || !view.canGoBack()}
        act={view.back}
        drawn="M10 3L5 8l5 5"
        turns
      />
      <Tool
        name={texts.forward}
        isOff={view.isDocument || !page.canGoForward}
        act={view.forward}
        drawn="M6 3l5 5-5 5"
        turns
      />
      {page.isLoading ? (
        <Tool name={texts.stop} act={view.stop} drawn={SIGNS.cross} />
      ) : (
        <Tool
          name={texts.reload}
          isOff={view.isDocument || page.address === ''}
          act={() => view.reload()}
          drawn="M12.5 8A4.5 4.5 0 1 1 11 4.6M11.5 2v3h-3"
        />
      )}
      <Address view={view} />
      {page.isFile && (
        <Tool
          name={texts.download}
          isOff={isEmpty}
          act={() => view.download()}
          drawn="M8 2.5v8M4.5 7L8 10.5 11.5 7M3 13.5h10"
        />
      )}
      <Tool
        name={texts.find}
        isOff={isEmpty}
        act={() => view.search('')}
        drawn="M7 3a4 4 0 1 1 0 8a4 4 0 1 1 0-8M10 10l3.5 3.5"
      />
      <Tool
        name={texts.print}
        isOff={isEmpty}
        act={view.print}
        drawn="M4.5 6V2.5h7V6M4.5 11h-2V6h11v5h-2M4.5 9.5h7v4h-7z"
      />
      {isMainWindow && (
        <Tool
          name={texts.ownBrowser}
          isOff={isEmpty || !page.address.startsWith('https:')}
          act={() => void openInOwnBrowser(program, page.address)}
          drawn="M8 3.5H3.5v9h9V8M10 2.5h3.5V6M13 3L7.5 8.5"
        />
      )}
    </div>
  );
}

function Address({ view }: Pick<AddressBarProps, 'view'>) {
  const { address, asked, typed } = view.page();
  const field = useRef<HTMLInputElement>(null);
  // Lets the field be reached under the name `address` through the hook from `keys.ts`.
  useWantedField('address', field);
  // The page goes on by itself, but never takes away what the person is typing.
  const last = useRef(address);
  // On the first run both addresses are equal, so text typed earlier survives. Later, a new
  // address drops the typed text unless the person is in the field. This is why `leave` matters
  // after a submit: without the focus there, the next address replaces what was typed.
  useLayoutEffect(() => {
    const hasGone = last.current !== address;
    last.current = address;
    const isTyping = document.activeElement === field.current;
    if (hasGone && typed !== null && !isTyping) view.type(null);
  }, [address]);
  // Depends on the view alone: an empty view gets the focus in its field once, and an address that
  // becomes empty later doesn't take the focus from elsewhere.
  useLayoutEffect(() => {
    if (address === '') field.current?.focus();
  }, [view]);
  // After Escape has dropped the typed text, or the page has gone on, the whole address is
  // selected again, so the next key replaces it instead of adding to it.
  useLayoutEffect(() => {
    if (typed === null && document.activeElement === field.current) field.current?.select();
  }, [typed, address]);
  // An emptied field has `typed` as an empty string, which `??` keeps. With `||` the address would
  // come back as soon as the person deleted the last character.
  const shown = typed ?? address;
  const showSite = () => {
    if (typed === null && field.current) bringSiteIntoSight(field.current);
  };
  useLayoutEffect(showSite, [shown, typed]);
  // Gives up the field before the view takes the focus; the blur also has the site brought into
  // sight in the next frame.
  const leave = () => {
    field.current?.blur();
    view.focus();
  };
  return (
    <form
      class="address"
      onSubmit={event => {
        // Without this the browser would submit the form itself and load the workspace's page
        // anew.
        event.preventDefault();
        // If `go` refuses, the person stays in the field with their text. Enter without typing
        // passes the present address.
        if (view.go(shown)) leave();
      }}
    >
      <input
        ref={field}
        data-first={address === '' || undefined}
        class="typed"
        dir={shown === '' ? undefined : 'ltr'}
        inputMode="url"
        autocomplete="off"
        readOnly={view.isDocument}
        spellcheck={false}
        aria-label={texts.address}
        placeholder={texts.address}
        value={shown}
        // Also when the window comes back to somebody who had typed half of one.
        onFocus={({ currentTarget }) => typed === null && currentTarget.select()}
        // The engine goes back to the beginning first.
        onBlur={() => requestAnimationFrame(showSite)}
        onInput={({ currentTarget }) => view.type(currentTarget.value)}
        // The first time for what was typed, then for the field.
        onKeyDown={({ key }) => {
          if (key !== 'Escape') return;
          // With half an address typed, the first Escape sets `typed` to null and the second one
          // leaves. In an empty tab the second does nothing, as there is no page to go to.
          if (typed !== null) view.type(null);
          else if (address !== '') leave();
        }}
      />
      {/* In the field stands the address of the page that is still seen. */}
      {asked && typed === null && (
        <output title={asked}>{filled(texts.onTheWay, { site: siteOf(asked) })}</output>
      )}
    </form>
  );
}
