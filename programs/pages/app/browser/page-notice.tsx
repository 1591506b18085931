/*
 * Shows a view's current notice as a closable bar, with the notice's kind as the key of its words;
 * closing goes back through the view, which clears the notice.
 */
import type { ComponentChildren } from 'preact';
import { texts } from '../words.ts';
import type { OutsideView } from './outside-view.ts';
import { Tool } from './tool.tsx';

/** What the person is told beside a page, which goes on below it. */
export function PageNotices({ view }: { readonly view: OutsideView }) {
  // Read afresh at each drawing; nothing here listens for changes, so whoever contains this must
  // draw it again.
  const { notice } = view.page();
  return (
    <div role="status">
      {notice && <PageNotice words={texts[notice.is]} dismiss={view.dismissNotice} />}
    </div>
  );
}

interface PageNoticeProps {
  readonly words: string;
  readonly dismiss: () => void;
  /** Buttons. */
  readonly children?: ComponentChildren;
}

export function PageNotice({ words, dismiss, children }: PageNoticeProps) {
  return (
    <div class="tools page-notice">
      <p dir="auto">{words}</p>
      {children}
      <Tool name={texts.close} act={dismiss} drawn="M4 4l8 8m0-8l-8 8" />
    </div>
  );
}
