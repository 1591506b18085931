/** The workspace's files in which a page leaves something to the next one. No list names them. */
export const DESK_FILE = 'b3c1e7f2-5d0a-4c58-9a4e-6f2f0f7c1d95';
export const DELETED_NOTES_FILE = '6f0a4d57-93c1-4b7e-8f52-2d1c7be0a946';
export const TYPING_FILE = 'd2f6b8a0-1e47-4c39-b5d3-7a90e4c1f268';
