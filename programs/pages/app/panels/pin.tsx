import { useEffect, useState } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { isBoolean, readMembers, text } from '../../../../src/shared/strict-read.ts';
import type { Room } from '../desk/desk.ts';
import { Tool } from '../desk/tool.tsx';
import { sayToOthers } from '../shared-state.ts';
import { texts } from '../words.ts';

const CHANNEL = 'pins';
const TOLD = { id: text(40), isPinned: isBoolean };

/** Only the workspace's own page may say which small windows stay above all others. */
export function followPins({ setPipAlwaysOnTop }: Pick<PageBridge, 'setPipAlwaysOnTop'>): void {
  new BroadcastChannel(CHANNEL).onmessage = ({ data }) => {
    const told = readMembers(data, TOLD);
    if (told) setPipAlwaysOnTop(told.id, told.isPinned);
  };
}

/** Keeps the small window of a room above all others, or lets it down among them. */
export function Pin({ room }: { readonly room: Room }) {
  const [isPinned, setPinned] = useState(true);
  // Told at first too: this page may have been loaded anew in a window that was let down.
  useEffect(() => sayToOthers(CHANNEL, { id: room, isPinned }), [isPinned]);
  return (
    <Tool
      class="title-act icon-act"
      name={texts.aboveAll}
      isPressed={isPinned}
      act={() => setPinned(!isPinned)}
      drawn="M3.5 1.5h5M4.5 1.5v3L3 7h6L7.5 4.5v-3M6 7v3.5"
      size={12}
    />
  );
}
