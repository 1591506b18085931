/*
 * Builds the menu that takes a desk window out into one of its own, makes it small or, for notes,
 * presents on another display. It asks the program for the displays and for its own bounds, leaves
 * out the display it stands on and keeps the rest in state. The entries follow from that state and
 * from the window's room, and hand the work to `elsewhere`.
 */
import { useState } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { PresentationDisplay } from '../../../../src/shared/contracts/page-bridge/window-families.ts';
import { Icon } from '../../../../src/shared/icon.tsx';
import type { DeskWindow, Room } from '../desk/desk.ts';
import { Menu, type MenuEntry } from '../desk/menu.tsx';
import { filled, texts } from '../words.ts';
import type { Elsewhere } from './elsewhere.ts';

interface ElsewhereMenuProps {
  readonly program: Pick<PageBridge, 'listDisplays' | 'getWindowScreenBounds'>;
  readonly elsewhere: Elsewhere;
  readonly window: DeskWindow;
}

/** What is of use beside other work, and needs little room. */
const SMALL: readonly Room[] = ['notes', 'recording'];

/** Where a window of the desk can stand besides. */
export function ElsewhereMenu({ program, elsewhere, window }: ElsewhereMenuProps) {
  const [displays, setDisplays] = useState<readonly PresentationDisplay[]>([]);
  // When either question fails, the displays found before stay, and the other entries do not
  // depend on them.
  const look = () => void otherDisplays(program).then(setDisplays, () => {});
  const entries = (): readonly (readonly MenuEntry[])[] => [
    [
      { name: texts.ownWindow, act: () => void elsewhere.takeOut(window) },
      ...(SMALL.includes(window.room)
        ? [{ name: texts.smallWindow, act: () => void elsewhere.makeSmall(window) }]
        : []),
    ],
    ...(window.room === 'notes' && displays.length > 0
      ? [
          displays.map(({ id, label }) => ({
            name: filled(texts.presentOn, { screen: label || id }),
            act: () => void elsewhere.present(id),
          })),
        ]
      : []),
  ];
  return (
    <Menu name={texts.elsewhere} class="elsewhere" prepare={look} entries={entries}>
      <Icon drawn="M5 2.5H2v7.5h7.5V7M7 1.5h3.5V5M10.5 1.5L6 6" />
    </Menu>
  );
}

/** The person goes on working on the one where the workspace stands. */
async function otherDisplays({
  listDisplays,
  getWindowScreenBounds,
}: ElsewhereMenuProps['program']): Promise<readonly PresentationDisplay[]> {
  const [displays, here] = await Promise.all([listDisplays(), getWindowScreenBounds()]);
  // With no known place no display can be ruled out, so all are offered.
  if (here === null) return displays;
  // The centre decides: at x 1800 and 400 wide it is 2000, so a display from 0 to 1920 stays in
  // the list.
  const [x, y] = [here.x + here.width / 2, here.y + here.height / 2];
  return displays.filter(
    ({ bounds: { x: left, y: top, width, height } }) =>
      x < left || x >= left + width || y < top || y >= top + height,
  );
}
