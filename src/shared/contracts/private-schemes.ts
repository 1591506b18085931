/** The address under which a document is loaded while it is made into a PDF. */
export const HTML_TO_PDF_SCHEME = 'vimra-pdf-render';

/** The address under which a page plays a radio station, whose own it never learns. */
export const RADIO_SCHEME = 'vimra-radio';

/** The engine learns of them when it starts; a session answers those that it was told to. */
export const PRIVATE_SCHEMES: readonly string[] = Object.freeze([HTML_TO_PDF_SCHEME, RADIO_SCHEME]);
