import type { AccountScreensView } from '../../../shared/contracts/account-screens-view.ts';
import { withoutDirectionMarks } from '../../../shared/direction-marks.ts';
import { shownNameOf } from '../account/service/plain-words.ts';
import { NOTHING_TO_SAY, type StepEnd } from './account-changes.ts';
import { computerRows, deletionAskedBy, type FormatDate, noticeViews } from './account-rows.ts';
import type { ScreenFlow } from './screen-flow.ts';

/** What the person does on the account screens, beside what was read of the account. */
export interface Page extends Pick<AccountScreensView, 'screen' | 'change' | 'pinError'> {
  /** How the last step went. */
  readonly end: StepEnd;
  /** When the PIN was confirmed for a change that wants a second proof. */
  readonly pinHeldAt: number | null;
  /** The browser has a sign-in page open: the person may take minutes, or never come back. */
  readonly inBrowser: boolean;
  /** Nothing but the account is, or was, waited for: not all that stands here needs it. */
  readonly onlyReads?: true;
}

export const ACCOUNT_PAGE: Page = Object.freeze({
  screen: 'account',
  change: null,
  end: NOTHING_TO_SAY,
  pinError: null,
  pinHeldAt: null,
  inBrowser: false,
});

/** What is asked anew for each drawing. */
export interface Offers {
  readonly suspended: boolean;
  readonly signInOffered: boolean;
  readonly boundEmail: string | null;
  readonly removalOffered: boolean;
  readonly keyMadeThisRun: boolean;
}

export function pageView(
  { page, reading, busy }: Pick<ScreenFlow, 'page' | 'reading' | 'busy'>,
  { keyMadeThisRun, ...offers }: Offers,
  formatDate: FormatDate,
): AccountScreensView {
  const { screen, change, end, pinError, pinHeldAt, inBrowser, onlyReads } = page;
  const { signedIn, details, notices, maxDevices, unread, signedInAfter, ways, lastWay } = reading;
  const deletion = details?.deletion ?? null;
  const ofSuspended = change?.kind === 'delete-suspended';
  return Object.freeze({
    screen,
    signedIn,
    busy,
    email: details?.email ? withoutDirectionMarks(details.email) : null,
    name: shownNameOf(details?.displayName),
    createdOn: details && formatDate(details.createdAt),
    documents: (details?.documents ?? []).map(({ document, version, acceptedAt }) => ({
      document,
      version,
      acceptedOn: formatDate(acceptedAt),
    })),
    deletionDueOn: deletion && formatDate(deletion.dueAt),
    deletionAskedBy: deletionAskedBy(reading),
    computers: computerRows(reading),
    maxDevices,
    notices: noticeViews(notices, formatDate),
    unread,
    signInAgainOffered:
      screen === 'done' ? end.signInAgainAfter === true : deletion !== null && !signedInAfter,
    keepRemoveOffer: end.keepRemoveOffer ?? null,
    sentences: end.sentences,
    change,
    pinError,
    ...offers,
    ...(inBrowser && { inBrowser }),
    ...(onlyReads && { onlyReads }),
    ...(ways.length > 1 && { signInWays: ways, lastSignInWay: lastWay }),
    ...(screen === 'change' && pinHeldAt !== null && !ofSuspended && { freshStep: true }),
    ...(ofSuspended && { proofStep: pinHeldAt === null ? 'pin' : 'key', keyMadeThisRun }),
  });
}
