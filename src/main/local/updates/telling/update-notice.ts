/*
 * Names the kinds of update notice and puts each into words. A kind is itself the key of its body
 * text, while titles come from a smaller table with a common fallback. Release notes, where the
 * kind takes them, follow the body.
 */
import type { InterfaceLanguage } from '../../../../shared/interface-language.ts';
import { type UpdateTextKey, updateText } from '../../../../shared/texts/update-texts.ts';
import type { ReleaseNotes } from '../signed/update-manifest.ts';

/** What the person is quietly told of updates; each kind has a text of its name. */
const UPDATE_NOTICE_KINDS = Object.freeze([
  'ready',
  'reminder',
  'updated',
  'installing-at-quit',
  'installing-restart',
  'install-failed',
  'feed-silent',
  'installed-withdrawn',
  'installed-withdrawn-download',
  'clock-behind',
  'not-now',
  'download-by-hand',
  'available',
] as const satisfies readonly UpdateTextKey[]);

export type UpdateNoticeKind = (typeof UPDATE_NOTICE_KINDS)[number];

export interface UpdateNotice {
  readonly kind: UpdateNoticeKind;
  readonly version?: string;
  readonly notes?: ReleaseNotes | null;
}

/** Answers whether the person could see it. */
export type TellPerson = (notice: UpdateNotice) => Promise<boolean>;

/** `page` is the address of the download page. */
export function updateNoticeWords(
  { kind, version = '', notes = null }: UpdateNotice,
  language: InterfaceLanguage,
  { page }: { readonly page: string },
) {
  // `updated` without a version gets no sentence of its own; its body is then the note alone, or
  // empty.
  const hasBody = kind !== 'updated' || version !== '';
  const body = hasBody ? updateText(kind, language, { page, version }) : '';
  const line = WITH_NOTES.includes(kind) ? notes?.[language] : null;
  // Empty parts drop out before the join, so a body without a note ends without a stray space.
  return Object.freeze({
    title: updateText(TITLES[kind] ?? 'title', language),
    body: [body, line].filter(Boolean).join(' '),
  });
}

/**
 * A kind missing here, such as `not-now`, takes the general `title`.
 */
const TITLES: Readonly<Partial<Record<UpdateNoticeKind, UpdateTextKey>>> = {
  ready: 'readyTitle',
  reminder: 'reminderTitle',
  updated: 'updatedTitle',
  available: 'availableTitle',
};
const WITH_NOTES: readonly UpdateNoticeKind[] = ['ready', 'available', 'updated'];
