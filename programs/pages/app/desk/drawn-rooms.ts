import type { Room } from './desk.ts';

/** The icon of each, on a square that is 16 units wide. */
export const DRAWN: Readonly<Record<Room, string>> = {
  notes: 'M3 2.5h10v7l-4 4H3zM9 13.5v-4h4',
  browser: 'M8 2a6 6 0 1 1 0 12a6 6 0 1 1 0-12M2 8h12M8 2c-4 4-4 8 0 12M8 2c4 4 4 8 0 12',
  files: 'M2 4h4.5l1.5 1.5h6V13H2z',
  recording: 'M8 2a2 2 0 0 1 2 2v4a2 2 0 0 1-4 0V4a2 2 0 0 1 2-2M4 7.5a4 4 0 0 0 8 0M8 11.5V14',
  scan: 'M2.5 8.5h11v4h-11zM4 8.5L12.5 3M5 10.5h4',
  radio:
    'M2 6h12v7.5H2zM4 6L11 2M4.5 9.75a1.75 1.75 0 1 0 3.5 0a1.75 1.75 0 1 0-3.5 0M10.5 8.5h1.5M10.5 11h1.5',
  connections: 'M2 3.5h12v9H2zM2 4l6 5l6-5',
};
