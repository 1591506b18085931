/*
 * Draws the title bar of a window that holds a single room. The name comes from the chosen tab or
 * else from the room, and becomes the document's title too. The kind decides the buttons: a panel
 * can be put back, a small window can be pinned, and a presentation has its own bar in place of
 * the usual frame buttons.
 */
import { useEffect } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { nameOf } from '../browser/tabs/tab-name.ts';
import type { Tabs } from '../browser/tabs/tabs.ts';
import { Act } from '../desk/acts.tsx';
import { Notice } from '../desk/notices.tsx';
import { OwnFrame } from '../desk/own-frame.tsx';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { PanelPlace } from './panel-places.ts';
import { Pin } from './pin.tsx';
import { PresentationBar } from './presentation-bar.tsx';

interface PanelBarProps extends PanelPlace {
  readonly tabs: Tabs;
  readonly program: PageBridge;
  readonly foldBack: () => void;
}

/** The frame of a window that holds one room. */
export function PanelBar({ kind, room, tabs, program, foldBack }: PanelBarProps) {
  // The chosen tab is read while rendering, so a change among the tabs has to bring a new
  // rendering.
  useChanges(tabs.onChange);
  const tab = tabs.chosen();
  const name = tab ? nameOf(tab) : texts[room];
  // The taskbar shows it too.
  useEffect(() => {
    document.title = name;
  }, [name]);
  return (
    <header class="title-bar">
      <h1>
        <bdi>{name}</bdi>
      </h1>
      <Notice />
      {kind === 'panel' && <Act look="title-act" name={texts.putBack} act={foldBack} />}
      {kind === 'small' && <Pin room={room} />}
      {kind === 'presented' ? (
        <PresentationBar program={program} />
      ) : (
        <OwnFrame program={program} zoom={texts.fillDesk} close={texts.close} />
      )}
    </header>
  );
}
