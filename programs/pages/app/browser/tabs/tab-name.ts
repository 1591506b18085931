import { safely } from '../../../../../src/shared/guarded.ts';
import { texts } from '../../words.ts';
import type { Tab } from './tabs.ts';

/** What the person knows it by. */
export function nameOf({ view }: Tab): string {
  const { address, title, failure } = view.page();
  const site = safely(() => new URL(address).host, '') || address;
  // The title is still that of the page before.
  return (failure === null && title) || site || texts.newTab;
}
