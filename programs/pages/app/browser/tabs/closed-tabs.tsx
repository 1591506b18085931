import { Act } from '../../desk/acts.tsx';
import { filled, texts } from '../../words.ts';
import type { Tabs } from './tabs.ts';

/** Where the person begins anew they find what they closed last. */
export function ClosedTabs({ tabs }: { readonly tabs: Tabs }) {
  const [first, ...others] = tabs.lastClosed()?.open ?? [];
  if (!first) return null;
  const name = first.title || first.address;
  return (
    <div class="buttons">
      <Act
        name={others.length > 0 ? texts.reopenTabs : filled(texts.reopenTab, { name })}
        act={tabs.reopen}
      />
    </div>
  );
}
