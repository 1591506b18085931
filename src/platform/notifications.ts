import type { Heard } from './events.ts';

export interface Notifications {
  supported(): boolean;
  create(options: NotificationOptions): Notification;
}

export interface NotificationOptions {
  readonly title: string;
  readonly body: string;
  readonly silent?: boolean;
  readonly urgency?: 'low' | 'normal' | 'critical';
  /** `never`: it stays until the person answers it. */
  readonly timeoutType?: 'default' | 'never';
  readonly buttons?: readonly string[];
}

export interface Notification
  extends Heard<{
    click: readonly [];
    action: readonly [index: number];
    /** Comes last, also after an own `close`. */
    close: readonly [];
  }> {
  show(): void;
  close(): void;
}
