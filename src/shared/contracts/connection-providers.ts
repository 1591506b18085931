/** Who has the mailboxes and drives that a workspace can be connected to, in the order of every list. */
export const CONNECTION_PROVIDERS = Object.freeze(['microsoft', 'google'] as const);
export type ConnectionProvider = (typeof CONNECTION_PROVIDERS)[number];

/** Microsoft's one directory of all personal accounts: none of them is a work account. */
export const MICROSOFT_PERSONAL_DIRECTORY_ID = '9188040d-6c67-4c5b-b112-36a304b66dad';
