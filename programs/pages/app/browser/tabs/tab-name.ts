import { texts } from '../../words.ts';
import { siteOf } from '../site-of.ts';
import type { Tab } from './tabs.ts';

/** What the person knows it by. */
export function nameOf({ view }: Tab): string {
  const { address, title, failure } = view.page();
  // The title is still that of the page before.
  return (failure === null && title) || siteOf(address) || texts.newTab;
}
