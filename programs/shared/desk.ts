/** The workspace's file that remembers what stood on the desk. No list names it. */
export const DESK_FILE = 'b3c1e7f2-5d0a-4c58-9a4e-6f2f0f7c1d95';
