/** Who has the mailboxes and drives that a workspace can be connected to, in the order of every list. */
export const CONNECTION_PROVIDERS = Object.freeze(['microsoft', 'google'] as const);
export type ConnectionProvider = (typeof CONNECTION_PROVIDERS)[number];
