/** Sessions in which pages from outside run, each with cookies of its own. */
export const BROWSER_PARTITION = 'persist:browser';
/** In which the person has signed in with Microsoft. */
export const MICROSOFT_PARTITION = 'persist:m365';
export const WHATSAPP_PARTITION = 'persist:whatsapp-web';
