import {
  type Guard,
  isBoolean,
  isString,
  listOf,
  oneOf,
  type Read,
  readMembers,
  text,
} from '../strict-read.ts';

export const DISPLAY_MEDIA_PICKER_MAX_SOURCES = 500;
const DISPLAY_MEDIA_PICKER_MAX_SOURCE_ID_LENGTH = 512;
export const DISPLAY_MEDIA_PICKER_MAX_SOURCE_NAME_LENGTH = 2000;
const MOST_REQUEST_ID = 160;

export const isPickerRequestId = text(MOST_REQUEST_ID);

/** A later main side may say more than is looked at. */
export const isPickerRequest: Guard<DisplayMediaPickerRequest> = (
  value,
): value is DisplayMediaPickerRequest => {
  const read = readMembers(value, REQUEST);
  return read !== null && (read.audioRequested || !read.systemAudioAvailable);
};

export type DisplayMediaSource = Read<typeof SOURCE>;
const SOURCE = {
  id: text(DISPLAY_MEDIA_PICKER_MAX_SOURCE_ID_LENGTH),
  name: text(DISPLAY_MEDIA_PICKER_MAX_SOURCE_NAME_LENGTH, { least: 0 }),
  /** Empty where there is no picture of it. */
  thumbnailDataUrl: isString,
};
const isSource: Guard<DisplayMediaSource> = (value): value is DisplayMediaSource =>
  readMembers(value, SOURCE) !== null;
/** The main side asks the workspace's page which screen or window is to be shared. */
export type DisplayMediaPickerRequest = Read<typeof REQUEST>;
const REQUEST = {
  requestId: isPickerRequestId,
  sources: (value: unknown): value is readonly DisplayMediaSource[] =>
    listOf(isSource, DISPLAY_MEDIA_PICKER_MAX_SOURCES)(value) && value.length > 0,
  audioRequested: isBoolean,
  systemAudioAvailable: isBoolean,
  purpose: oneOf(['screen_share', 'teams_audio_capture']),
};
