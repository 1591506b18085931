/*
 * Lists the states a radio player can be in, as guards that check a value at run time. The types
 * are read off those guards, so the two cannot drift apart. The player moves through these states,
 * the radio window draws them, and a window without its own player takes a told state only if it
 * passes here.
 */
import { isRadioTitle } from '../../../../src/shared/contracts/radio.ts';
import {
  type Guard,
  type Guarded,
  isUuid,
  oneOf,
  record,
  text,
} from '../../../../src/shared/strict-read.ts';

export const isPlayedStation = record({ id: isUuid, name: text(400) });
export type PlayedStation = Guarded<typeof isPlayedStation>;

/**
 * The radio window keys its words by these, so a new problem does not compile until it has its
 * text there.
 */
const PROBLEMS = [
  'radio-unavailable',
  'station-unknown',
  'unsupported-format',
  'insecure-station-blocked',
  'blocked-by-site-filter',
  'offline',
  'silent',
  'broken-off',
] as const;
export type PlayerProblem = (typeof PROBLEMS)[number];

/** Trying again would not help. */
export const LASTING: readonly PlayerProblem[] = [
  'station-unknown',
  'insecure-station-blocked',
  'blocked-by-site-filter',
];

const isOff = record({ is: oneOf(['off']) });
/** What was stopped can be heard again. */
const isQuiet = record({ is: oneOf(['tuning', 'stopped']), station: isPlayedStation });
const isPlaying = record({
  is: oneOf(['playing']),
  station: isPlayedStation,
  /** What the station says that it plays now. */
  title: isRadioTitle,
});
const hasFailed = record({
  is: oneOf(['failed']),
  station: isPlayedStation,
  problem: oneOf(PROBLEMS),
});

export type PlayerState = Guarded<
  typeof isOff | typeof isQuiet | typeof isPlaying | typeof hasFailed
>;
export const isPlayerState: Guard<PlayerState> = (value): value is PlayerState =>
  isOff(value) || isQuiet(value) || isPlaying(value) || hasFailed(value);
