/** The workspace's file that holds the draft. No list names it. */
export const DRAFT_FILE = '2871c2e0-bf09-4e19-abf2-4f2c15172700';
