import { Act } from '../../desk/acts.tsx';
import { texts } from '../../words.ts';
import type { OutsideView } from '../page/outside-view.ts';
import { PageNotice } from './page-notice.tsx';

/** Above a page that hangs: it may only be slow, and nobody knows what was written in it. */
export function SilentPage({ view }: { readonly view: OutsideView }) {
  return (
    <div role="status">
      {view.page().isSilent && (
        <PageNotice words={texts.silentPage} dismiss={view.wait}>
          {!view.isDocument && <Act name={texts.stopWaiting} act={view.stopWaiting} />}
        </PageNotice>
      )}
    </div>
  );
}
