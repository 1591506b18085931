/** The workspace's files in which a page leaves the next one what stood on the desk. No list names them. */
export const DESK_FILE = 'b3c1e7f2-5d0a-4c58-9a4e-6f2f0f7c1d95';
/** Over a lock too. */
export const DELETED_NOTES_FILE = '6f0a4d57-93c1-4b7e-8f52-2d1c7be0a946';
