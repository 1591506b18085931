/*
 * Shows a notice of the view as a bar with its words, a close button and, for a refused link, ways
 * to use its address. A notice with a `url` goes through `LinkNotice`, which chooses the buttons;
 * others show their text alone. Both end in `PageNotice`, which silent-page.tsx uses too.
 */
import type { ComponentChildren } from 'preact';
import type { PageBridge } from '../../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { reachedBy } from '../../../../../src/shared/reached-by.ts';
import { SIGNS, Tool } from '../../desk/tool.tsx';
import { filled, texts } from '../../words.ts';
import type { OutsideView } from '../page/outside-view.ts';
import type { RefusedLink } from '../page/refusals.ts';
import { siteOf } from '../site-of.ts';
import { CopyAddress, TryEncrypted } from './address-acts.tsx';

interface PageNoticesProps {
  readonly view: OutsideView;
  readonly program: PageBridge;
}

/** What the person is told beside a page, which goes on below it. */
export function PageNotices({ view, program }: PageNoticesProps) {
  const { notice } = view.page();
  return (
    <div role="status">
      {notice && 'url' in notice && <LinkNotice link={notice} view={view} program={program} />}
      {notice && !('url' in notice) && (
        <PageNotice words={texts[notice.is]} dismiss={view.dismissNotice} />
      )}
    </div>
  );
}

/** Stands before the document's own address, such as `ms-word:ofe|u|`. */
const OFFICE_COMMAND = /^ms-\w+:\w+\|u\|/;

function LinkNotice({
  link: { is, url },
  view,
  program,
}: PageNoticesProps & { readonly link: RefusedLink }) {
  // For a mail or phone link, `to` is both shown and copied. For other links the words name just
  // the site, while the copy gets the whole address, less an Office command in front.
  const isPerson = is === 'mailLink' || is === 'phoneLink';
  const to = isPerson ? reachedBy(url) : siteOf(url);
  return (
    <PageNotice words={filled(texts[is], { to })} dismiss={view.dismissNotice}>
      {is === 'unencryptedLink' && <TryEncrypted address={url} go={view.go} program={program} />}
      {is !== 'emptyWindow' && (
        <CopyAddress address={isPerson ? to : url.replace(OFFICE_COMMAND, '')} />
      )}
    </PageNotice>
  );
}

interface PageNoticeProps {
  readonly words: string;
  readonly dismiss: () => void;
  /** Buttons. */
  readonly children?: ComponentChildren;
}

export function PageNotice({ words, dismiss, children }: PageNoticeProps) {
  // Key presses bubble up from the buttons, so Escape dismisses the notice only while the keyboard
  // is inside it.
  return (
    <div
      class="tools page-notice"
      role="toolbar"
      onKeyDown={({ key }) => key === 'Escape' && dismiss()}
    >
      <p dir="auto">{words}</p>
      {children}
      <Tool name={texts.close} act={dismiss} drawn={SIGNS.cross} />
    </div>
  );
}
