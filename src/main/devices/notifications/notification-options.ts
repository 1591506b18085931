import { type Guard, isBoolean, oneOf, readMembers, text } from '../../../shared/strict-read.ts';

/** What a page wants the person to see, each member as the page gave it. */
export type PageNotification = NonNullable<ReturnType<typeof normalizeNotificationOptions>>;

const NOTIFICATION_TEXT_LIMITS = Object.freeze({
  id: 256,
  title: 256,
  body: 4096,
  type: 128,
  link: 2048,
  actionText: 128,
  actionId: 128,
  replyPlaceholder: 256,
});
const MOST_ACTIONS = 3;

const LIMITS = NOTIFICATION_TEXT_LIMITS;
const maybeEmpty = (most: number) => text(most, { least: 0 });
const isList: Guard<readonly unknown[]> = (value): value is readonly unknown[] =>
  Array.isArray(value);
const isLink: Guard<string> = (value): value is string =>
  value === '' || (isSafeRendererPath(value) && value.length <= LIMITS.link);

const REQUIRED = { title: text(LIMITS.title), body: text(LIMITS.body), type: text(LIMITS.type) };
const OPTIONAL = {
  urgency: oneOf(['low', 'normal', 'critical']),
  muted: isBoolean,
  hasReply: isBoolean,
  replyPlaceholder: maybeEmpty(LIMITS.replyPlaceholder),
  actions: isList,
  notificationId: maybeEmpty(LIMITS.id),
  link: isLink,
};
const ACTION = { text: text(LIMITS.actionText), id: text(LIMITS.actionId) };

/** Null when any of it is in doubt; members that nobody knows are left out. */
export function normalizeNotificationOptions(value: unknown) {
  const read = readMembers(value, REQUIRED, OPTIONAL);
  if (read === null) return null;
  const wanted = (read.actions ?? []).slice(0, MOST_ACTIONS);
  const actions = wanted
    .map(action => readMembers(action, ACTION))
    .filter(action => action !== null);
  return actions.length < wanted.length ? null : Object.freeze({ ...read, actions });
}

/** Whether a link stays inside the application's own page: an absolute path of it, or an anchor. */
export function isSafeRendererPath(link: unknown): link is string {
  if (typeof link !== 'string' || !/^[ -~\u0080-\uffff]*$/.test(link)) return false;
  return link.startsWith('#') || (/^\/(?![/\\])/.test(link) && !link.includes('://'));
}
