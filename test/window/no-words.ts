import type { DesktopWords } from '../../src/platform/protocol/records.ts';

/** For a desktop of which a test reads only some. */
export const NO_WORDS: DesktopWords = {
  ...{ question: '', refused: '', name: '', password: '', stay: '', leave: '', stayHere: '' },
  ...{ noForms: '', sendsAgain: '', sendAgain: '', sendNothing: '', downloads: '', files: '' },
  ...{ fullScreen: '', back: '', saveAs: '', 'Double Sided Printing': '', Off: '' },
  ...{ 'Long side binding': '', 'Short side binding': '', Pages: '' },
};
