/*
 * Shows a single download and supplies the acts that go with its state. While it runs there is a
 * bar with the amount and, if known, the time left; after that, one line from `ENDS`.
 */
import { MAX_INTERNAL_DOWNLOAD_BYTES } from '../../../../src/shared/contracts/page-downloads.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { duration, filled, size, texts } from '../words.ts';
import type { Download, Downloads } from './downloads.ts';

/** How far it is, or how it ended. */
export function DownloadState({ download }: { readonly download: Download }) {
  const { name, received, total, secondsLeft, state } = download;
  if (state !== 'running')
    return (
      <small class={state === 'kept' ? '' : 'problem'} title={ENDS[state]}>
        {ENDS[state]}
      </small>
    );
  const done = size(received);
  // A total of 0 means the length is not known: the words give only what has come, and the bar
  // gets no value, which makes it indeterminate. With 50 of 200 bytes its value is 0.25.
  const words = total > 0 ? filled(texts.receivedOf, { done, total: size(total) }) : done;
  const left = secondsLeft !== null && filled(texts.timeLeft, { time: duration(secondsLeft) });
  return (
    <>
      <progress aria-label={name} max={1} value={total > 0 ? received / total : undefined} />
      <small>{left ? `${words} · ${left}` : words}</small>
    </>
  );
}

/**
 * "lost" reads the same as "interrupted", but only the latter can be tried again.
 */
const ENDS: Readonly<Record<Exclude<Download['state'], 'running'>, string>> = {
  kept: texts.kept,
  interrupted: texts.interrupted,
  lost: texts.interrupted,
  'blocked-too-large': filled(texts.tooLargeToDownload, {
    most: size(MAX_INTERNAL_DOWNLOAD_BYTES),
  }),
};

/** The last one takes it out of sight. */
export function downloadActs({ id, state }: Download, downloads: Downloads): readonly MenuEntry[] {
  const tryAgain = async () => {
    if (!(await downloads.tryAgain(id))) tell(texts.notDone);
  };
  // Cancelling and dismissing differ in name only; both call `downloads.cancel`.
  const end = { name: state === 'running' ? texts.cancel : texts.dismiss };
  return [
    ...(state === 'interrupted' ? [{ name: texts.tryAgain, act: () => void tryAgain() }] : []),
    { ...end, act: () => downloads.cancel(id) },
  ];
}
