/** Of files that cross in one piece: kept in the workspace, or staged to be dragged out of it. */
export const INTERNAL_SAVE_MAX_BYTES = 50 * 1024 * 1024;
export const DRAG_STAGE_MAX_BYTES = 50 * 1024 * 1024;
