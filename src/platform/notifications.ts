/*
 * Raises desktop notifications through the host and brings the person's answers back as events.
 * Each created one gets a number, which goes out with the show request and comes back in every
 * answer. The shared map leads from that number to its listeners, from `show` until the end is
 * told.
 */
import { succeeds } from '../shared/guarded.ts';
import { type Emitter, emitter, heard } from './events.ts';
import type { Host } from './host.ts';

export type Notifications = ReturnType<typeof createNotifications>;

export interface NotificationOptions {
  readonly title: string;
  readonly body: string;
  readonly silent?: boolean;
  readonly urgency?: 'low' | 'normal' | 'critical';
  /** `never`: it stays until the person answers it. */
  readonly timeoutType?: 'default' | 'never';
  readonly buttons?: readonly string[];
  /** Gives it a field to answer in, where the desktop can do that, with these words in it. */
  readonly replyPlaceholder?: string | undefined;
}

interface NotificationEvents {
  click: readonly [];
  action: readonly [index: number];
  reply: readonly [text: string];
  /** Comes last, also after an own `close`, and at once where the desktop shows none. */
  close: readonly [];
}

export type Notification = ReturnType<Notifications['create']>;

export function createNotifications(host: Host) {
  const shown = new Map<number, Emitter<NotificationEvents>>();
  let lastNotification = 0;
  // Stays false until the host's `ready` event has come.
  let areSupported = false;

  host.on('ready', ready => {
    areSupported = ready.notifications;
  });
  host.on('notification.answered', ({ notification, how, button, text }) => {
    // Undefined once the notification has ended, so a late answer is dropped.
    const events = shown.get(notification);
    if (how === 'pressed') events?.tell('click');
    else if (how === 'button') events?.tell('action', button);
    else if (how === 'replied') events?.tell('reply', text);
    else ended(notification);
  });

  function ended(notification: number) {
    const events = shown.get(notification);
    // Removed before `close` is told: a listener that calls `show` again keeps its new entry, and
    // a second end tells nothing.
    shown.delete(notification);
    events?.tell('close');
  }

  return Object.freeze({
    supported: () => areSupported,
    create({ title, body, silent = false, ...options }: NotificationOptions) {
      // The first gets 1, the next 2; the host hears of neither before `show`.
      lastNotification += 1;
      const notification = lastNotification;
      const events = emitter<NotificationEvents>();
      return Object.freeze({
        ...heard(events),
        /** False: the desktop shows none now. */
        async show() {
          // Entered before the call, since an answer may come before the call settles.
          shown.set(notification, events);
          const wanted = {
            notification,
            title,
            body,
            silent,
            urgency: options.urgency ?? 'normal',
            stays: options.timeoutType === 'never',
            buttons: options.buttons ?? [],
            reply: options.replyPlaceholder ?? null,
          };
          const isShown = await succeeds(host.call('notification.show', wanted));
          if (!isShown) ended(notification);
          return isShown;
        },
        close() {
          // Only asks: the entry stays, and `close` is told when the host answers. Before `show`
          // or after the end it does nothing.
          if (shown.has(notification)) host.tell('notification.close', { notification });
        },
      });
    },
  });
}
