import { texts } from '../../words.ts';
import { siteOf } from '../site-of.ts';
import type { Tab } from './tabs.ts';

/** What the person knows it by. */
export function nameOf({ view }: Tab): string {
  const { address, title, failure } = view.page();
  // The title of a page that did not come is still that of the page before.
  const isItsOwn = failure === null || failure === 'crashed';
  return (isItsOwn && title) || siteOf(address) || texts.newTab;
}
