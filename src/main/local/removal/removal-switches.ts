/** Starts the second stage of a removal, once the first process has ended. */
export const REMOVAL_FINISH_SWITCH = '--kelvora-local-finish-removal';
/** Opens the program at the question whether to remove the workspace. */
export const REMOVAL_SCREEN_SWITCH = '--kelvora-local-remove-workspace';
