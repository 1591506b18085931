import { codedError } from '../shared/coded-error.ts';

/** A call that cannot be right, told at once to who made it. */
export class DesktopError extends codedError('DesktopError', {
  DESKTOP_GONE: 'The window or page is destroyed.',
  DESKTOP_TOO_LATE: 'That must be set before the program is ready.',
  DESKTOP_CHANNEL_TAKEN: 'The channel has a handler already.',
}) {}
