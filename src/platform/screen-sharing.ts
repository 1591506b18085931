import type { Page } from './pages.ts';
import type { ShareableScreen, Size } from './protocol/records.ts';

export type { ShareableScreen } from './protocol/records.ts';

/** A page wants to show a screen to others. */
export interface ScreenRequest {
  readonly page: Page;
  /** Of the page, or of a frame inside it. */
  readonly requestingUrl: string;
  /** The person did something in the document a moment ago. */
  readonly userGesture: boolean;
  /** It wants to hear the computer too; newer engines don't tell, and it may be so. */
  readonly wantsSound: boolean;
  /** What it could be given to see, each with a picture of now that fits the size. */
  screens(picture: Size): Promise<readonly ShareableScreen[]>;
}

export interface SharedScreen {
  readonly screen: Pick<ShareableScreen, 'id'>;
  readonly sound: boolean;
}

/** Null: nothing is shared. */
export type ScreenChooser = (request: ScreenRequest) => Promise<SharedScreen | null>;
